/** Colours, type and controls that menus, boxes and choosers have in common. */
export const baseStyles = `
  :root {
    --surface: light-dark(#fcfcfd, #2a2b2f);
    --sunken: light-dark(#f3f4f6, #232428);
    --field: light-dark(#ffffff, #1f2023);
    --text: light-dark(#1e2024, #ececef);
    --quiet: light-dark(#62666e, #a2a5ad);
    --faint: light-dark(#9b9fa7, #74777f);
    --line: light-dark(rgb(0 0 0 / .12), rgb(255 255 255 / .13));
    --edge: light-dark(rgb(0 0 0 / .16), rgb(0 0 0 / .5));
    --hover: light-dark(rgb(20 24 32 / .075), rgb(255 255 255 / .1));
    --pressed: light-dark(rgb(20 24 32 / .13), rgb(255 255 255 / .16));
    --accent: light-dark(#2563d9, #3d74e0);
    /* Black or white, whichever stands out more. */
    --accent-text: lab(from var(--accent) calc((49.5 - l) * infinity) 0 0);
    --focus: rgb(from var(--accent) r g b / .5);
    --menu-shadow: 0 1px 2px rgb(0 0 0 / .1), 0 8px 24px rgb(0 0 0 / .18);
    --box-shadow: 0 2px 6px rgb(0 0 0 / .14), 0 18px 48px rgb(0 0 0 / .26);
    background: transparent;
    font: 13px/18px system-ui, sans-serif;
    color: var(--text);
    cursor: default;
    user-select: none;
    -webkit-font-smoothing: antialiased;
  }
  *, ::before, ::after { box-sizing: border-box; }
  html, body { height: 100%; }
  body { margin: 0; overflow: hidden; }
  :focus { outline: none; }
  svg { display: block; fill: none; stroke: currentcolor; stroke-width: 1.5; stroke-linecap: round; stroke-linejoin: round; }
  button, input, select { font: inherit; color: inherit; }
  button { margin: 0; border: 0; padding: 0; background: none; text-align: start; }
  ::selection { background: rgb(from var(--accent) r g b / .35); }
  * { scrollbar-width: thin; scrollbar-color: light-dark(rgb(0 0 0 / .28), rgb(255 255 255 / .28)) transparent; }
  @media (prefers-reduced-motion: no-preference) {
    @keyframes appear { from { opacity: 0; } }
  }
`
