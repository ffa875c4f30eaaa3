import { computed, nextTick, shallowRef } from 'vue'
import { isReadingCommandAllowed, needsDocument, needsRendering } from '#common/commands'
import { foldCase } from '#common/i18n'
import type { PaletteCommand } from '../../commands/paletteCommand'
import { t } from '../../i18n'
import { log } from '../../log'
import { useEditorStore } from '../../store/editor'

/** What the command palette shows, and what choosing a row does. */
export function usePalette() {
  const editor = useEditorStore()
  /** Null while the palette is closed. */
  const current = shallowRef<PaletteCommand | null>(null)
  /** The command that the palette opened on; a group that is entered keeps its placeholder. */
  const opened = shallowRef<PaletteCommand | null>(null)
  const entries = shallowRef<readonly PaletteCommand[]>([])
  const selectedIndex = shallowRef(-1)
  const query = shallowRef('')
  const isBusy = shallowRef(false)
  /** Whatever was asked before the last change of command or query is out of date. */
  let revision = 0
  /** Enter was pressed while the rows of the query were still being searched. */
  let choosesWhenFound = false
  let filtering = Promise.resolve()

  const placeholder = computed(() => opened.value?.placeholder ?? t('commandPalette.placeholder'))
  const emptyText = computed(
    () => (!query.value.trim() && current.value?.noResultsText) || t('commandPalette.noResults'),
  )

  function isRefused({ id }: PaletteCommand): boolean {
    return Boolean(editor.currentFile?.readOnly) && !isReadingCommandAllowed(id)
  }

  function list(rows: readonly PaletteCommand[], index = rows.length > 0 ? 0 : -1): void {
    entries.value = rows.filter(
      ({ id }) => (editor.currentFile || !needsDocument(id)) && !(editor.isSourceMode && needsRendering(id)),
    )
    selectedIndex.value = index
    isBusy.value = false
  }

  function turnTo(command: PaletteCommand | null, index = command?.subcommandSelectedIndex ?? -1): void {
    revision++
    choosesWhenFound = false
    if (current.value !== command) current.value?.unload?.()
    current.value = command
    query.value = ''
    list(command?.subcommands ?? [], index)
  }

  /** False when the command cannot be shown, or is no longer wanted. */
  async function prepare(command: PaletteCommand): Promise<boolean> {
    const asked = ++revision
    try {
      await command.run?.()
      return asked === revision
    } catch (error) {
      if (hasMessage(error)) log.error('Unable to initialize command:', error)
      return false
    }
  }

  async function show(command: PaletteCommand): Promise<void> {
    if (!(await prepare(command))) return
    opened.value = command
    turnTo(command)
  }

  function close(): void {
    turnTo(null)
  }

  /** Prepares the rows again, as after a change of language. */
  async function refresh(): Promise<void> {
    if (current.value?.run && (await prepare(current.value))) await filter()
  }

  async function filter(): Promise<void> {
    const command = current.value
    const asked = ++revision
    const text = query.value.trim()
    if (!command?.search) return list(matching(command?.subcommands ?? [], text))
    isBusy.value = true
    const rows = await command.search(text).catch((error: unknown) => {
      if (hasMessage(error)) log.error(error)
      return []
    })
    if (asked !== revision) return
    list(rows)
    if (choosesWhenFound) {
      choosesWhenFound = false
      if (rows[0]) run(rows[0])
    }
  }

  /** The text of the input: writing it filters. */
  const typed = computed({
    get: () => query.value,
    set(text) {
      choosesWhenFound = false
      query.value = text
      filtering = filter()
    },
  })

  /** Behind the last row comes the first. */
  function moveSelection(step: 1 | -1): void {
    const { length } = entries.value
    if (length === 0) return
    const from = step < 0 ? Math.max(0, selectedIndex.value) : selectedIndex.value
    selectedIndex.value = (from + step + length) % length
  }

  function chooseSelected(): void {
    const row = entries.value[selectedIndex.value]
    if (isBusy.value) {
      choosesWhenFound = true
      desktopBridge.holdKeys(filtering)
    } else if (row) run(row)
    else filtering = filter()
  }

  function run(row: PaletteCommand): void {
    const command = current.value
    if (!command || isRefused(row) || isRefused(command)) return
    // What is typed next comes after whatever the command asks of the main process.
    desktopBridge.holdKeys(nextTick())
    if (command.executeSubcommand) {
      close()
      command.executeSubcommand(row.id, row.value)
    } else if (row.subcommands && !row.execute && !row.run) {
      turnTo(row, 0)
    } else {
      close()
      row.execute?.()
    }
  }

  function remove(row: PaletteCommand): void {
    if (!current.value?.removeItem) return
    current.value.removeItem(row.id)
    const rows = entries.value.filter(({ id }) => id !== row.id)
    list(rows, Math.min(selectedIndex.value, rows.length - 1))
  }

  return {
    current,
    entries,
    selectedIndex,
    query: typed,
    isBusy,
    placeholder,
    emptyText,
    isRefused,
    show,
    close,
    refresh,
    filter,
    moveSelection,
    chooseSelected,
    run,
    remove,
  }
}

function matching(rows: readonly PaletteCommand[], query: string): readonly PaletteCommand[] {
  const wanted = foldCase(query)
  return rows.filter(({ description = '' }) => foldCase(description).includes(wanted))
}

/** A superseded query rejects without a reason. */
function hasMessage(error: unknown): error is Error {
  return error instanceof Error && error.message !== ''
}
