/*
 * Loads a Markdown document, hands all loaded tools to the Kivo class and then builds one editor
 * from both. After that, the form's change events drive the editor's modes and the colours of page
 * and diagrams. The awaits stand at the top level, so nothing below them runs until the document
 * and the tools are there.
 */
import { Kivo, loadTools } from 'kivo'

/** An editor with every syntax, for people who work on the engine. `?d=` in the address names another document. */
const place = document.querySelector<HTMLElement>('#editor')
const modes = document.querySelector<HTMLFormElement>('#modes')
if (!place || !modes) throw new Error('The page lacks its elements')

const address = new URLSearchParams(location.search).get('d') ?? 'everySyntax.md'
const markdown = await (await fetch(address)).text()
/**
 * Its matches is read anew at each use, so choosing "light dark" later takes the system's scheme
 * of that moment.
 */
const systemIsDark = matchMedia('(prefers-color-scheme: dark)')

/** Diagrams bring their own colours. */
const diagramThemes = (isDark: boolean) => ({
  mermaidTheme: isDark ? 'dark' : 'default',
  vegaTheme: isDark ? 'dark' : 'latimes',
})

const tools = await loadTools()
for (const Tool of Object.values(tools)) Kivo.use(Tool)
Kivo.use(tools.LinkTools, {
  // A link without an address opens an empty tab, and noopener keeps the opened page from reaching
  // this one.
  jumpClick: ({ href }: { href: string | null }) => open(href ?? '', '_blank', 'noopener'),
})

const kivo = new Kivo(place, {
  markdown,
  footnote: true,
  texMathGfm: true,
  texMathSingleBackslash: true,
  highlightSyntax: true,
  inlineDiff: true,
  multilineBlockquote: true,
  githubAlerts: true,
  fancyLists: true,
  ...diagramThemes(systemIsDark.matches),
})
kivo.init({ focus: false })

modes.addEventListener('change', ({ target }) => {
  const chosen = new FormData(modes)
  kivo.setReadOnly(chosen.has('reading'))
  kivo.setFocusMode(chosen.has('focus'))
  if (!(target instanceof HTMLSelectElement)) return
  document.documentElement.style.colorScheme = target.value
  kivo.setOptions(
    diagramThemes(target.value === 'light dark' ? systemIsDark.matches : target.value === 'dark'),
    true,
  )
})

// For the console.
Object.assign(window, { kivo })
