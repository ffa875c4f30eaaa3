import { afterAll, expect, test, vi } from 'vitest'
import type { PageShortcut } from '#common/channels/keyboard'
import { toKeyEvent } from '#common/keyboard/accelerator'
import type { ShellConnection } from './connection'
import { watchShortcuts } from './shortcuts'

afterAll(() => vi.unstubAllGlobals())

/**
 * A timer fires after the waiting promise callbacks, so a layout that was asked for has arrived by
 * then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

/** A page with the shortcuts, on a keyboard that is switched to another layout after the page has started. */
async function switchKeyboard(accelerators: readonly string[], layout: Readonly<Record<string, string>>) {
  // Read anew at each `getLayoutMap` call, so the assignment further down changes what later calls
  // return.
  let characters: Readonly<Record<string, string>> = { KeyA: 'a', KeyT: 't', Digit2: '2' }
  let onKeyDown = (_event: unknown) => {}
  const pressed: (string | undefined)[] = []
  vi.stubGlobal('navigator', { keyboard: { getLayoutMap: async () => Object.entries(characters) } })
  vi.stubGlobal('window', {
    addEventListener: (_name: string, listener: typeof onKeyDown) => {
      // Keeps the last listener, whatever its event. `watchShortcuts` adds the one for `keydown`
      // after it has created the layout.
      onKeyDown = listener
    },
  })
  const shortcuts = accelerators.map(
    (accelerator, id): PageShortcut => ({ id, event: toKeyEvent(accelerator, 'linux') }),
  )
  const shell: Pick<ShellConnection, 'send' | 'request' | 'holdKeys' | 'on'> = {
    send() {},
    holdKeys() {},
    request(_name, ...[id]) {
      // The ids are positions in `accelerators`, which turns an id back into its text.
      pressed.push(accelerators[Number(id)])
      return new Promise<never>(() => {})
    },
    on(_name, listener) {
      // Delivers the shortcuts as soon as the page subscribes, as one push with the whole list.
      Reflect.apply(listener, undefined, [shortcuts])
      return () => {}
    },
  }
  watchShortcuts(shell as ShellConnection, 'linux')
  // The start must be over before the switch, or the page could begin with the new layout.
  await settled()
  characters = layout
  const press = async (code: string, key: string, held: readonly string[]) => {
    onKeyDown({
      type: 'keydown',
      isTrusted: true,
      code,
      key,
      ctrlKey: held.includes('Control'),
      shiftKey: held.includes('Shift'),
      altKey: false,
      metaKey: false,
      getModifierState: (name: string) => held.includes(name),
      preventDefault() {},
      stopImmediatePropagation() {},
    })
    await settled()
  }
  return { press, pressed }
}

// The last row holds no Shift, so the key gives `é`; the 2 is then known only from the code
// `Digit2`.
test.each([
  ['Cyrillic letters', { KeyA: 'ф', KeyT: 'е' }, 'KeyT', 'е', ['Control'], 'Ctrl+T'],
  ['digits that need Shift', { Digit2: 'é' }, 'Digit2', '2', ['Control', 'Shift'], 'Ctrl+2'],
  ['them, by their keys alone,', { Digit2: 'é' }, 'Digit2', 'é', ['Control'], 'Ctrl+2'],
])('shortcuts work at once on a keyboard with %s', async (_, layout, code, key, held, accelerator) => {
  const { press, pressed } = await switchKeyboard(['Ctrl+T', 'Ctrl+2'], layout)
  // Control goes down first, as on a real keyboard. It must match no shortcut itself, since
  // exactly one is expected.
  await press('ControlLeft', 'Control', ['Control'])
  await press(code, key, held)
  expect(pressed).toEqual([accelerator])
})
