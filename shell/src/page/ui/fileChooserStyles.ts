/**
 * Lays out the file chooser as a tool bar, a places column beside the file table, and a footer.
 * Script and styles share numbers: `.row` must stay 28px high, because `FileList` places row n at
 * n × 28px and turns a clicked row's offset back into an index. `contain: strict` keeps the
 * absolutely placed rows from sizing `.rows`, so its height comes from the script. Header padding
 * of 16px and 14px equals the row's 6px inset plus its 10px and 8px padding, which, with both
 * scrollbar gutters stable, lines up the columns. The `[hidden]` rules are needed because
 * `display: flex` or `grid` would otherwise override that attribute.
 */
export const chooserStyles = `
  .chooser { width: min(860px, 100%); height: min(560px, 100%); }
  .alone .chooser { width: 100%; height: 100%; }
  h1 { margin: 0; padding: 14px 16px 0; font-size: 13px; font-weight: 600; text-align: center; }
  .name-row { display: flex; align-items: center; gap: 10px; width: min(480px, 100%); margin: 0 auto; padding: 12px 16px 0; }
  .name-row .path-field { flex: 1; }

  .tools { display: flex; align-items: center; gap: 6px; padding: 12px 12px 10px; }
  .tool { flex: none; display: grid; place-items: center; width: 30px; height: 30px; border-radius: 7px; color: var(--quiet); }
  .tool:hover { background: var(--hover); color: var(--text); }
  .tool[aria-pressed='true'] { background: var(--pressed); color: var(--text); }
  .path-bar { flex: 1; min-width: 0; height: 30px; }
  .steps {
    display: flex; align-items: center; height: 100%; overflow: hidden; padding: 0 3px;
    border: 1px solid var(--line); border-radius: 7px; background: var(--field); cursor: text;
  }
  .steps[hidden] { display: none; }
  .steps svg { flex: none; color: var(--faint); }
  .step { flex: none; max-width: 220px; padding: 2px 6px; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; border-radius: 5px; color: var(--quiet); }
  .step:hover { background: var(--hover); color: var(--text); }
  .step[aria-current] { color: var(--text); }
  .path-field { position: relative; }
  .completions {
    position: absolute; z-index: 1; inset: calc(100% + 4px) 0 auto; padding: 5px; border-radius: 9px;
    background: var(--surface); box-shadow: 0 0 0 1px var(--edge), var(--menu-shadow);
  }
  .completion { padding: 4px 8px; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; border-radius: 5px; }
  .completion:hover, .completion[aria-selected='true'] { background: var(--hover); }

  .main { flex: 1; display: flex; min-height: 0; border-block: 1px solid var(--line); }
  .places { flex: none; width: 168px; padding: 8px; overflow: auto; background: var(--sunken); border-inline-end: 1px solid var(--line); }
  .place { display: flex; align-items: center; gap: 9px; width: 100%; padding: 5px 8px; border-radius: 6px; }
  .place span { overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
  .place svg { flex: none; color: var(--quiet); }
  .place:hover { background: var(--hover); }
  .place[aria-current] { background: var(--pressed); }

  @media (max-width: 640px) {
    .places { width: 49px; }
    .place span { display: none; }
  }

  .files { position: relative; flex: 1; display: flex; flex-direction: column; min-width: 0; background: var(--field); }
  .files:focus-visible { box-shadow: none; }
  .header, .row { display: grid; grid-template-columns: minmax(0, 1fr) 84px 112px; column-gap: 12px; }
  .header, .scroller { scrollbar-gutter: stable; }
  .header { flex: none; overflow: hidden; padding: 0 14px 0 16px; border-bottom: 1px solid var(--line); color: var(--quiet); font-size: 12px; }
  .header button { display: flex; align-items: center; gap: 3px; width: 100%; padding: 5px 0; }
  .header button:hover { color: var(--text); }
  .scroller { flex: 1; overflow: hidden auto; }
  .rows { position: relative; contain: strict; contain-intrinsic-size: auto; }
  .row { position: absolute; inset-inline: 6px; align-items: center; height: 28px; padding: 0 8px 0 10px; border-radius: 6px; white-space: nowrap; }
  .row > * { overflow: hidden; text-overflow: ellipsis; }
  .row:hover { background: var(--hover); }
  .row[aria-selected='true'] { background: var(--pressed); }
  .files:focus .row[aria-selected='true'] { color: var(--accent-text); background: var(--accent); }
  .files:focus .row.current:not([aria-selected='true']) { box-shadow: inset 0 0 0 1px var(--accent); }
  .row.dimmed { color: var(--faint); }
  .name { display: flex; align-items: center; gap: 9px; }
  .name bdi { overflow: hidden; text-overflow: ellipsis; }
  .name .file, .name .folder { flex: none; color: var(--quiet); }
  .name .folder { color: light-dark(#3b7be0, #79a8f8); }
  .name .folder path { fill: light-dark(rgb(59 123 224 / .22), rgb(121 168 248 / .25)); }
  .size, .modified { color: var(--quiet); font-variant-numeric: tabular-nums; }
  .files:focus .row[aria-selected='true'] :is(.size, .modified, .file, .folder) { color: inherit; }
  .size, .header .size button { text-align: end; justify-content: end; }
  .note { position: absolute; inset: 30px 0 0; display: grid; place-items: center; padding: 24px; color: var(--quiet); pointer-events: none; }
  .note[hidden] { display: none; }

  .footer { display: flex; align-items: center; gap: 8px; padding: 12px; }
  .filter { flex: none; width: auto; max-width: 240px; }
  .failure { flex: 1; padding-inline: 4px; overflow: hidden; text-overflow: ellipsis; color: light-dark(#b42525, #f47373); }
`
