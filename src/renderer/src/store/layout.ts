/*
 * Holds how one window is divided: side bar, outline and tab bar live in refs here, while the
 * three view modes stay in the preferences store and are read and set there. Stored state comes in
 * through INITIALIZE_WINDOW_LAYOUT and goes out through CAPTURE_WINDOW_LAYOUT, and a watcher on
 * that capture calls the given callback after a change. Until a layout has been taken over, that
 * callback does nothing. A second watcher sends the visibility flags to the main process.
 */
import { defineStore } from 'pinia'
import { computed, onScopeDispose, ref, watch } from 'vue'
import { createDefaultLayout } from '#common/applicationState/defaults'
import type { WindowLayout } from '#common/applicationState/records'
import { subscribe } from '../bus'
import { send } from '../messages'
import { usePreferencesStore } from './preferences'

export const SMALLEST_SIDE_BAR = 220
const DEFAULT_SIDE_BAR = 280
/** What the side bar and the outline leave for the document. */
export const EDITOR_WIDTH = 320
export const OUTLINE_WIDTHS = { smallest: 180, largest: 600 }

/** The width that a side bar may have; the default for an invalid value. */
function normalizeSideBarWidth(width: unknown): number {
  // Number() turns '300' into 300 and null into 0, which is then raised to 220, while undefined or
  // 'wide' becomes NaN and gives 280. There is no upper limit here, since the window's width only
  // counts in effectiveSideBarWidth.
  const number = Number(width)
  return Number.isFinite(number) ? Math.max(SMALLEST_SIDE_BAR, number) : DEFAULT_SIDE_BAR
}

/** How this window is divided. The window session stores it. */
export const useLayoutStore = defineStore('layout', () => {
  const preferences = usePreferencesStore()
  const { sidebar, outline, tabBar } = createDefaultLayout()
  const showSideBar = ref(sidebar.visible)
  const rightColumn = ref(sidebar.activeView)
  const sideBarWidth = ref(sidebar.preferredWidthPx)
  const openedFilesExpanded = ref(sidebar.openedFiles.expanded)
  const openedFilesHeight = ref(sidebar.openedFiles.preferredHeightPx)
  const showToc = ref(outline.visible)
  const outlinePosition = ref(outline.position)
  const outlineWidth = ref(outline.preferredWidthPx)
  const showTabBar = ref(tabBar.visible)

  const viewportWidth = ref(window.innerWidth)
  const measure = () => {
    viewportWidth.value = window.innerWidth
  }
  window.addEventListener('resize', measure)
  onScopeDispose(() => window.removeEventListener('resize', measure))
  /** A narrow window clips the side bar without changing the width that it is to have. */
  const sideBarMaximumWidth = computed(() => Math.max(SMALLEST_SIDE_BAR, viewportWidth.value - EDITOR_WIDTH))
  // At a window width of 800 the limit is 480, so a preferred 600 shows as 480 and is back once
  // the window has grown to 920. At 500 the limit stays at 220, and the document gets less than
  // EDITOR_WIDTH.
  const effectiveSideBarWidth = computed(() =>
    showSideBar.value ? Math.min(sideBarWidth.value, sideBarMaximumWidth.value) : 0,
  )

  function CAPTURE_WINDOW_LAYOUT(): WindowLayout {
    return {
      sidebar: {
        visible: showSideBar.value,
        activeView: rightColumn.value,
        preferredWidthPx: sideBarWidth.value,
        openedFiles: { expanded: openedFilesExpanded.value, preferredHeightPx: openedFilesHeight.value },
      },
      outline: {
        visible: showToc.value,
        position: outlinePosition.value,
        preferredWidthPx: outlineWidth.value,
      },
      tabBar: { visible: showTabBar.value },
      modes: {
        sourceCode: preferences.sourceCode,
        focus: preferences.focus,
        typewriter: preferences.typewriter,
      },
    }
  }

  let isInitializing = false
  let reportChange = () => {}
  // The getter builds a new object on every run, so a change to any value it reads is reported.
  // The viewport is not among them, so resizing reports nothing. The sync flush runs the callback
  // inside the assignment, while isInitializing is still set; a deferred one would report the
  // restored layout as a change.
  watch(
    CAPTURE_WINDOW_LAYOUT,
    () => {
      if (!isInitializing) reportChange()
    },
    { flush: 'sync' },
  )

  /** Takes over a stored layout. `onChange` is called for every later change. */
  function INITIALIZE_WINDOW_LAYOUT(layout: WindowLayout, onChange: () => void = () => {}): void {
    isInitializing = true
    showSideBar.value = layout.sidebar.visible
    rightColumn.value = layout.sidebar.activeView
    sideBarWidth.value = normalizeSideBarWidth(layout.sidebar.preferredWidthPx)
    openedFilesExpanded.value = layout.sidebar.openedFiles.expanded
    openedFilesHeight.value = layout.sidebar.openedFiles.preferredHeightPx
    showToc.value = layout.outline.visible
    outlinePosition.value = layout.outline.position
    outlineWidth.value = layout.outline.preferredWidthPx
    showTabBar.value = layout.tabBar.visible
    for (const type of ['sourceCode', 'focus', 'typewriter'] as const) {
      preferences.SET_MODE({ type, checked: layout.modes[type] })
    }
    reportChange = onChange
    isInitializing = false
  }

  function SET_SIDE_BAR_WIDTH(width: unknown): void {
    sideBarWidth.value = normalizeSideBarWidth(width)
  }

  function SET_LAYOUT(layout: {
    readonly rightColumn?: string
    readonly showSideBar?: boolean
    readonly showTabBar?: boolean
    readonly sideBarWidth?: unknown
  }): void {
    if (layout.rightColumn !== undefined)
      rightColumn.value = layout.rightColumn === 'search' ? 'search' : 'files'
    if (layout.showSideBar !== undefined) showSideBar.value = Boolean(layout.showSideBar)
    if (layout.showTabBar !== undefined) showTabBar.value = Boolean(layout.showTabBar)
    if (layout.sideBarWidth !== undefined) SET_SIDE_BAR_WIDTH(layout.sideBarWidth)
  }

  function TOGGLE_LAYOUT_ENTRY(name: string): void {
    // 'showTabBar' has no entry of its own here and is reached by the fallback.
    const entry = { showToc, showSideBar }[name] ?? showTabBar
    entry.value = !entry.value
  }

  /** For the check marks of the View menu. */
  function DISPATCH_LAYOUT_MENU_ITEMS(): void {
    send('lv::view-layout-changed', window.quirelle.env.windowId, {
      showToc: showToc.value,
      showTabBar: showTabBar.value,
      showSideBar: showSideBar.value,
    })
  }

  // The default flush joins several flags changed in one step into one message. isInitializing
  // does not hold it back, so a restored layout updates the menu too.
  watch([showToc, showTabBar, showSideBar], DISPATCH_LAYOUT_MENU_ITEMS)
  // Not immediate, so the position from the layout holds until the preference changes. A deferred
  // flush could overwrite a position restored right after such a change.
  watch(
    () => preferences.tocPosition,
    (position) => {
      outlinePosition.value = position
    },
    { flush: 'sync' },
  )

  return {
    showSideBar,
    rightColumn,
    sideBarWidth,
    openedFilesExpanded,
    openedFilesHeight,
    showToc,
    outlinePosition,
    outlineWidth,
    showTabBar,
    sideBarMaximumWidth,
    effectiveSideBarWidth,
    CAPTURE_WINDOW_LAYOUT,
    INITIALIZE_WINDOW_LAYOUT,
    SET_LAYOUT,
    SET_SIDE_BAR_WIDTH,
    TOGGLE_LAYOUT_ENTRY,
    DISPATCH_LAYOUT_MENU_ITEMS,

    SET_OUTLINE_WIDTH(width: number) {
      const { smallest, largest } = OUTLINE_WIDTHS
      // 100 becomes 180 and 900 becomes 600. NaN would pass through both Math calls, so a width
      // that is not finite leaves the old one.
      if (Number.isFinite(width)) outlineWidth.value = Math.min(largest, Math.max(smallest, width))
    },

    SET_OPENED_FILES(change: { readonly expanded?: boolean; readonly preferredHeightPx?: number }) {
      if (change.expanded !== undefined) openedFilesExpanded.value = change.expanded
      const height = change.preferredHeightPx
      if (height !== undefined && Number.isFinite(height)) openedFilesHeight.value = Math.max(0, height)
    },

    LISTEN_FOR_LAYOUT() {
      subscribe('lv::set-view-layout', (layout) => {
        // Naming a column also opens the side bar, even if the message has showSideBar false,
        // because true is spread in last.
        SET_LAYOUT(layout.rightColumn ? { ...layout, showSideBar: true } : layout)
      })
      subscribe('lv::toggle-view-layout-entry', TOGGLE_LAYOUT_ENTRY)
    },
  }
})
