/**
 * Base styles for modal dialogs, which Dialog puts before the styles of the particular dialog, so
 * that those win at equal specificity. The body is the dimmed backdrop and centres the box. With
 * the class alone, the dialog fills the whole window instead, without backdrop, rounding, shadow
 * or fade-in. Colours come from custom properties such as --surface and --accent, and the
 * animation from keyframes called appear; neither is defined here. Forced colours suppress box
 * shadows, which otherwise draw the edge and the focus ring, so a border and an outline replace
 * them there.
 */
export const dialogStyles = `
  body { display: grid; place-items: center; padding: 16px; background: light-dark(rgb(24 28 36 / .22), rgb(0 0 0 / .46)); }
  .dialog {
    display: flex; flex-direction: column; max-width: 100%; max-height: 100%; overflow: hidden;
    background: var(--surface); border-radius: 12px;
    box-shadow: 0 0 0 1px var(--edge), inset 0 0 0 1px light-dark(transparent, rgb(255 255 255 / .09)), var(--box-shadow);
  }
  body.alone { display: flex; padding: 0; background: var(--surface); }
  body.alone .dialog { flex: 1; border-radius: 0; box-shadow: none; }
  @media (prefers-reduced-motion: no-preference) {
    body:not(.alone) { animation: appear .12s ease-out; }
  }

  .button {
    display: inline-flex; align-items: center; justify-content: center; gap: 6px; min-width: 84px; min-height: 30px;
    padding: 4px 14px; border-radius: 7px; white-space: nowrap; background: var(--hover);
  }
  .button:hover { background: var(--pressed); }
  .button:active { filter: brightness(.94); }
  .button.default:enabled { color: var(--accent-text); background: var(--accent); }
  .button.default:hover { filter: brightness(1.08); }
  .button:disabled { opacity: .45; filter: none; }
  :is(button, input, select, [tabindex]):focus-visible { box-shadow: 0 0 0 3px var(--focus); }

  .check { display: flex; align-items: center; gap: 8px; width: fit-content; }
  .check input { width: 15px; height: 15px; margin: 0; accent-color: var(--accent); border-radius: 4px; }

  .field {
    width: 100%; min-width: 0; height: 30px; padding: 0 9px; border: 1px solid var(--line); border-radius: 7px;
    background: var(--field); user-select: text;
  }
  .field:focus { border-color: var(--accent); box-shadow: 0 0 0 3px var(--focus); }
  .field::placeholder { color: var(--faint); }
  @media (forced-colors: active) {
    .dialog, .button { border: 1px solid; }
    :focus-visible { outline: 2px solid Highlight; }
  }
`
