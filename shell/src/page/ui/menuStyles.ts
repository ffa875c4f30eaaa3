/**
 * Two style sheets as strings: this one draws a menu with its items, the other a bar of titles.
 * Both read state from ARIA attributes, so an item whose `aria-expanded` is true stays highlighted
 * when the focus has moved on. Colours come from custom properties such as `--hover`, which have
 * to be defined where the styles are used. Forced colours drop shadows and replace backgrounds,
 * hence the border and outline there.
 */
export const menuStyles = `
  .menu {
    position: absolute; margin: 0; padding: 5px; min-width: 168px; max-width: min(440px, calc(100vw - 8px));
    overflow: hidden auto; overscroll-behavior: contain; 
    color: var(--text); background: var(--surface); border-radius: 9px;
    box-shadow: 0 0 0 1px var(--edge), inset 0 0 0 1px light-dark(transparent, rgb(255 255 255 / .09)), var(--menu-shadow);
  }
  .item {
    display: flex; align-items: center; min-height: 26px; padding: 3px 10px; border-radius: 5px; white-space: nowrap;
  }
  .item:focus { background: var(--hover); }
  .item[aria-expanded='true'] { background: var(--hover); }
  .item[aria-disabled='true'] { color: var(--faint); }
  .mark { flex: none; width: 16px; margin: 0 8px 0 -2px; }
  /* What is too long is cut at its start: paths differ at their end. */
  .label { flex: 1; overflow: hidden; text-overflow: ellipsis; direction: rtl; text-align: left; }
  .accelerator { flex: none; margin-inline-start: 32px; color: var(--quiet); font-variant-numeric: tabular-nums; }
  .item[aria-disabled='true'] .accelerator { color: inherit; }
  .more { flex: none; margin: 0 -4px 0 24px; color: var(--quiet); }
  .separator { height: 1px; margin: 5px 10px; background: var(--line); }
  .access-key { text-decoration: none; }
  .show-access-keys .access-key { text-decoration: underline; text-underline-offset: 2px; }
  .dot path { fill: currentcolor; stroke: none; }
  @media (forced-colors: active) {
    .menu { border: 1px solid; }
    .item:focus, .item[aria-expanded='true'] { outline: 2px solid Highlight; outline-offset: -2px; }
  }
`

/**
 * The rule for disabled titles has to stay last: it is as specific as the one for hover and focus,
 * and only its place lets `background: none` win.
 */
export const menuBarStyles = `
  .bar {
    display: flex; align-items: center; gap: 1px; height: 30px; padding: 0 6px; overflow: hidden;
    color: var(--text); background: var(--sunken); box-shadow: inset 0 -1px var(--line);
  }
  .title { flex: none; padding: 3px 9px; border-radius: 5px; white-space: nowrap; }
  .title:hover, .title:focus, .title[aria-expanded='true'] { background: var(--hover); }
  .title[aria-disabled='true'] { color: var(--faint); background: none; }
`
