/*
 * Holds the rules for the preferences, derives their static type from them and checks unknown
 * values against them. The schema is the single source: its literal types feed Preferences, and
 * the same object, seen through a wider type as preferenceRules, is what the checks read at run
 * time. A check goes from the whole record to its members: isCompletePreferences builds on
 * isPreferencePatch, which asks isPreference about each key, and that hands the value and its rule
 * to accepts. Adding an entry to the schema therefore changes both the type and the checks, with
 * no second list to update.
 */
import { ENCODING_NAME_MAP } from '../encoding'
import { accepts, isPlainObject, type Rule, type ValueOf } from '../rules'

/**
 * Computed key by key from the schema, so a preference is added or renamed there and not here.
 * This depends on the schema being declared "as const": without it, an enum such as ['left',
 * 'right'] would be widened to an array of strings before ValueOf saw it. The encodings are an
 * exception, because Object.keys is typed as string[]: for defaultEncoding the compiler knows no
 * names, and a wrong one shows only when the value is checked at run time. No key is optional
 * here, so incomplete records are typed as Partial<Preferences>.
 */
export type Preferences = {
  [Key in keyof typeof preferencesSchema]: ValueOf<(typeof preferencesSchema)[Key]>
}

/** Empty, or a name that neither begins nor ends with a blank. */
const FONT_FAMILY = '^(?:|\\S(?:[\\s\\S]*\\S)?)$'

/**
 * Both Mermaid preferences use this one list, so a name added here can be chosen beside light and
 * dark themes alike. "as const" keeps the names as literals for the derived type. Take care when
 * removing a name: a stored record that still uses it fails isPreferencePatch as a whole, not just
 * in that one member. The names "default" and "dark" are also the defaults of the two rules and
 * have to stay as long as those do.
 */
const MERMAID_THEMES = [
  'default',
  'forest',
  'neutral',
  'base',
  'dark',
  'neo',
  'neo-dark',
  'redux',
  'redux-dark',
  'redux-color',
  'redux-dark-color',
] as const

/** One rule for each preference; the order is that of the preferences file. */
export const preferencesSchema = {
  autoSave: {
    description: 'General--Save edited documents automatically.',
    type: 'boolean',
    default: false,
  },
  autoSaveDelay: {
    description: 'General--The time in ms between the last change and an automatic save.',
    type: 'number',
    minimum: 1000,
    default: 5000,
  },
  titleBarStyle: {
    description: 'General--The window frame on Windows and Linux: drawn by Quirelle or by the system.',
    enum: ['custom', 'native'],
    default: 'custom',
  },
  openFilesInNewWindow: {
    description: 'General--Open each file in a new window.',
    type: 'boolean',
    default: false,
  },
  openFolderInNewWindow: {
    description: 'General--Open a folder chosen from the menu in a new window.',
    type: 'boolean',
    default: false,
  },
  zoom: {
    description: 'General--The zoom factor of editor windows.',
    type: 'number',
    minimum: 0.5,
    maximum: 2,
    default: 1,
  },
  hideScrollbar: {
    description: 'Appearance--Hide scroll bars.',
    type: 'boolean',
    default: false,
  },
  smoothScrolling: {
    description: 'Appearance--Animate scrolling with the wheel.',
    type: 'boolean',
    default: true,
  },
  wordWrapInToc: {
    description: 'General--Wrap long entries of the table of contents.',
    type: 'boolean',
    default: false,
  },
  tocPosition: {
    description: 'General--The side of the editor on which the table of contents stands.',
    enum: ['left', 'right'],
    default: 'left',
  },
  treePathExcludePatterns: {
    description: 'General--Globs of the paths that the side bar hides.',
    type: 'array',
    items: { type: 'string' },
    default: [],
  },
  fileSortBy: {
    description: 'General--What the files of opened folders are sorted by.',
    enum: ['modified', 'created', 'title'],
    default: 'modified',
  },
  fileSortOrder: {
    description: 'General--The direction in which the files of opened folders are sorted.',
    enum: ['asc', 'desc'],
    default: 'asc',
  },
  defaultOpenMode: {
    description: 'General--The mode in which existing documents open: editing or reading.',
    enum: ['edit', 'read'],
    default: 'edit',
  },
  startUpAction: {
    description: 'General--What the first window shows after the start.',
    enum: ['folder', 'openLastFolder', 'blank', 'restoreAll', 'restoreLastWindow'],
    default: 'restoreAll',
  },
  defaultDirectoryToOpen: {
    description: 'General--The folder that opens at the start.',
    type: 'string',
  },
  language: {
    description: 'General--The language of the interface.',
    type: 'string',
  },

  editorFontFamily: {
    description: 'Editor--The font of the text. Empty uses the built-in one.',
    type: 'string',
    pattern: FONT_FAMILY,
    default: 'Open Sans',
  },
  fontSize: {
    description: 'Editor--The font size of the text in pixels.',
    type: 'number',
    minimum: 12,
    maximum: 32,
    default: 16,
  },
  lineHeight: {
    description: 'Editor--The line height of the text.',
    type: 'number',
    minimum: 1.2,
    maximum: 2,
    default: 1.6,
  },
  wrapCodeBlocks: {
    description: 'Editor--Wrap long lines in code blocks.',
    type: 'boolean',
    default: true,
  },
  editorLineWidth: {
    description: 'Editor--The greatest width of the text column: a number with px, ch or %.',
    type: 'string',
    pattern: '^(?:$|[0-9]+(?:ch|px|%)$)',
    default: '',
  },
  codeFontSize: {
    description: 'Editor--The font size of code in pixels.',
    type: 'number',
    minimum: 12,
    maximum: 28,
    default: 14,
  },
  codeFontFamily: {
    description: 'Editor--The font of code. Empty uses the built-in one.',
    type: 'string',
    pattern: FONT_FAMILY,
    default: 'DejaVu Sans Mono',
  },
  codeBlockLineNumbers: {
    description: 'Editor--Show line numbers in code blocks.',
    type: 'boolean',
    default: true,
  },
  sourceCodeLineNumbers: {
    description: 'Editor--Show line numbers in source code mode.',
    type: 'boolean',
    default: true,
  },
  trimUnnecessaryCodeBlockEmptyLines: {
    description: 'Editor--Trim empty lines at the start and the end of code blocks.',
    type: 'boolean',
    default: true,
  },
  autoPairBracket: {
    description: 'Editor--Close brackets while typing.',
    type: 'boolean',
    default: true,
  },
  autoPairMarkdownSyntax: {
    description: 'Editor--Close Markdown markers while typing.',
    type: 'boolean',
    default: true,
  },
  autoPairQuote: {
    description: 'Editor--Close quotes while typing.',
    type: 'boolean',
    default: true,
  },
  endOfLine: {
    description: 'Editor--The line ending of new documents.',
    enum: ['default', 'lf', 'crlf'],
    default: 'default',
  },
  defaultEncoding: {
    description: 'Editor--The encoding of new documents.',
    enum: Object.keys(ENCODING_NAME_MAP),
    default: 'utf8',
  },
  autoGuessEncoding: {
    description: 'Editor--Detect the encoding of opened files.',
    type: 'boolean',
    default: true,
  },
  trimTrailingNewline: {
    description: 'Editor--What happens to line breaks at the end of a document when it is saved.',
    enum: [0, 1, 2, 3],
    default: 2,
  },
  textDirection: {
    description: 'Editor--The writing direction.',
    enum: ['ltr', 'rtl'],
    default: 'ltr',
  },
  hideQuickInsertHint: {
    description: 'Editor--Hide the quick-insert hint of empty paragraphs.',
    type: 'boolean',
    default: false,
  },
  hideLinkPopup: {
    description: 'Editor--Show nothing while the pointer rests on a link.',
    type: 'boolean',
    default: false,
  },
  autoCheck: {
    description: 'Editor--Checking a task also updates its parent and its subtasks.',
    type: 'boolean',
    default: false,
  },
  autoNormalizeLineEndings: {
    description: 'Editor--Save files with Windows line endings with those of Linux and macOS.',
    type: 'boolean',
    default: false,
  },

  preferLooseListItem: {
    description: 'Markdown--New lists have blank lines between their items.',
    type: 'boolean',
    default: true,
  },
  bulletListMarker: {
    description: 'Markdown--The marker of bullet lists.',
    enum: ['-', '*', '+'],
    default: '-',
  },
  orderListDelimiter: {
    description: 'Markdown--The sign after the numbers of ordered lists.',
    enum: ['.', ')'],
    default: '.',
  },
  preferHeadingStyle: {
    description: 'Markdown--The syntax in which headings are written.',
    enum: ['atx', 'setext'],
    default: 'atx',
  },
  tabSize: {
    description: 'Markdown--What the Tab key inserts: a number of spaces, or a tab.',
    anyOf: [{ type: 'number' }, { const: 'tab' }],
    default: 4,
  },
  listIndentation: {
    description: 'Markdown--The indentation of nested lists.',
    enum: ['dfm', 'tab', 1, 2, 3, 4],
    default: 1,
  },
  frontmatterType: {
    description: 'Markdown--The kind of front matter that is created.',
    enum: ['-', '+', ';', '{'],
    default: '-',
  },
  cjkEmphasis: {
    description: 'Markdown--Emphasis beside Chinese, Japanese and Korean text without blanks.',
    type: 'boolean',
    default: true,
  },
  superSubScript: {
    description: 'Markdown--Superscript and subscript.',
    type: 'boolean',
    default: false,
  },
  footnote: {
    description: 'Markdown--Footnotes.',
    type: 'boolean',
    default: false,
  },
  texMathDollars: {
    description: 'Markdown--Formulas between dollar signs.',
    type: 'boolean',
    default: true,
  },
  texMathGfm: {
    description: 'Markdown--Formulas in the notation of GitHub.',
    type: 'boolean',
    default: false,
  },
  texMathSingleBackslash: {
    description: 'Markdown--Formulas between brackets with one backslash.',
    type: 'boolean',
    default: false,
  },
  texMathDoubleBackslash: {
    description: 'Markdown--Formulas between brackets with two backslashes.',
    type: 'boolean',
    default: false,
  },
  fancyLists: {
    description: 'Markdown--Lists with letters and Roman numerals.',
    type: 'boolean',
    default: false,
  },
  highlightSyntax: {
    description: 'Markdown--Highlighted text between double equals signs.',
    type: 'boolean',
    default: false,
  },
  inlineDiff: {
    description: 'Markdown--Marks of inserted and deleted text.',
    type: 'boolean',
    default: false,
  },
  githubAlerts: {
    description: 'Markdown--Alerts in the notation of GitHub.',
    type: 'boolean',
    default: false,
  },
  multilineBlockquote: {
    description: 'Markdown--Block quotes between lines of three greater-than signs.',
    type: 'boolean',
    default: false,
  },
  isHtmlEnabled: {
    description: 'Markdown--Show HTML rendered.',
    type: 'boolean',
    default: true,
  },
  softNewlineAsSpace: {
    description: 'Markdown--A line break inside a paragraph counts as a space.',
    type: 'boolean',
    default: false,
  },
  sequenceTheme: {
    description: 'Markdown--The look of sequence diagrams.',
    enum: ['hand', 'simple'],
    default: 'hand',
  },
  mermaidLightTheme: {
    description: 'Markdown--The Mermaid theme beside light themes.',
    enum: MERMAID_THEMES,
    default: 'default',
  },
  mermaidDarkTheme: {
    description: 'Markdown--The Mermaid theme beside dark themes.',
    enum: MERMAID_THEMES,
    default: 'dark',
  },
  plantumlServer: {
    description: 'Markdown--The server that draws PlantUML diagrams.',
    type: 'string',
    pattern: '^(https?://|$)',
    default: 'https://www.plantuml.com/plantuml',
  },

  theme: {
    description: 'Theme--The colours of the application.',
    type: 'string',
    default: 'light',
  },
  followSystemTheme: {
    description: 'Theme--Follow the light or dark mode of the system.',
    type: 'boolean',
    default: false,
  },
  lightModeTheme: {
    description: 'Theme--The theme while the system is light.',
    type: 'string',
    default: 'light',
  },
  restoreEditors: {
    description: 'General--Reopen the documents of restored windows.',
    type: 'boolean',
    default: true,
  },
  restoreViewState: {
    description: 'General--Restore selections, scroll positions and folded headings.',
    type: 'boolean',
    default: true,
  },
  restoreLayoutState: {
    description: 'General--Restore the size, position and layout of windows.',
    type: 'boolean',
    default: true,
  },
  darkModeTheme: {
    description: 'Theme--The theme while the system is dark.',
    type: 'string',
    default: 'dark',
  },
  customCss: {
    description: 'Custom CSS--Styles that are added to the theme.--internal',
    type: 'string',
    default: '',
  },

  spellcheckerEnabled: {
    description: 'Spelling--Check the spelling.',
    type: 'boolean',
    default: false,
  },
  spellcheckerNoUnderline: {
    description: 'Spelling--Do not underline misspelt words.',
    type: 'boolean',
    default: false,
  },
  spellcheckerLanguage: {
    description: 'Spelling--The language of the dictionary.',
    type: 'string',
    pattern: '^[a-z]{2,3}(?:[-](?:[0-9]|[a-zA-Z]){2,}){0,2}$',
    default: 'en-US',
  },

  imageInsertAction: {
    description: 'Image--What inserting a local image does: upload it, copy it or insert its path.',
    enum: ['upload', 'folder', 'path'],
    default: 'path',
  },
  imagePreferRelativeDirectory: {
    description: 'Image--Copy images into a folder relative to the document.',
    type: 'boolean',
    default: false,
  },
  imageRelativeDirectoryBase: {
    description: 'Image--The relative image folder lies beside the document or in its project folder.',
    enum: ['file', 'folder'],
    default: 'file',
  },
  imageRelativeDirectoryName: {
    description: 'Image--The name of the relative image folder.',
    type: 'string',
    default: 'assets',
  },

  sourceCodeModeEnabled: {
    description: 'View--New windows start in source code mode.--internal',
    type: 'boolean',
    default: false,
  },
  openedFilesInSidebar: {
    description: 'View--Show the opened files in the side bar.',
    type: 'boolean',
    default: true,
  },
  autoRevealInSidebar: {
    description: 'View--Reveal the current document in the side bar.',
    type: 'boolean',
    default: true,
  },
  openFilesInPreviewMode: {
    description: 'View--A click in the side bar opens a preview tab.',
    type: 'boolean',
    default: true,
  },
  showPandocConvert: {
    description: 'View--Show the menu for conversions with pandoc.',
    type: 'boolean',
    default: false,
  },

  searchExclusions: {
    description: 'Searcher--Globs of the paths that the folder search leaves out.--internal',
    type: 'array',
    items: { type: 'string' },
    default: [],
  },
  searchMaxFileSize: {
    description: 'Searcher--The largest file that is searched: a number with K, M, G or nothing.--internal',
    type: 'string',
    pattern: '^(?:$|[0-9]+(?:K|M|G)?$)',
    default: '',
  },
  searchIncludeHidden: {
    description: 'Searcher--Search hidden files and folders.--internal',
    type: 'boolean',
    default: false,
  },
  searchNoIgnore: {
    description: 'Searcher--Search what ignore files such as .gitignore leave out.--internal',
    type: 'boolean',
    default: false,
  },
  searchFollowSymlinks: {
    description: 'Searcher--Follow symbolic links.--internal',
    type: 'boolean',
    default: true,
  },
  watcherUsePolling: {
    description:
      'Watcher--Look for changed files at intervals, for file systems that do not report them.--internal',
    type: 'boolean',
    default: false,
  },
} as const satisfies Record<string, Rule>

/**
 * The union of the schema's own keys, known only to the compiler. A key that arrives as plain
 * text, from a file for example, needs isPreference at run time; that returns a plain boolean, so
 * the compiler does not narrow the key to this type afterwards.
 */
export type PreferenceKey = keyof Preferences

/**
 * The same object as preferencesSchema and not a copy, under a type that can be indexed with any
 * string, which the exact type of the schema does not permit. The price is that the compiler no
 * longer knows which keys exist. A lookup with an unknown key gives undefined, and one with a name
 * such as "toString" finds what every object inherits, so a key from outside has to be tested with
 * Object.hasOwn first, as isPreference does.
 */
export const preferenceRules: Readonly<Record<string, Rule>> = preferencesSchema

/** Whether `value` is a record of preferences, complete or not, each with a value that its rule allows. */
export function isPreferencePatch(value: unknown): value is Partial<Preferences> {
  // The test for a plain object has to come first, since Object.entries would throw on null or
  // undefined. One member that fails rejects the whole record, whether its key is unknown or its
  // value is not allowed: { zoom: 1, colour: 'red' } is refused because of colour, although zoom
  // is fine. Nothing is removed or repaired on the way. An empty record passes, because every is
  // true for an empty list, so a caller cannot conclude from true that there is something to
  // change.
  return isPlainObject(value) && Object.entries(value).every(([key, member]) => isPreference(key, member))
}

/**
 * Stricter than isPreferencePatch: no key may be missing either. Together the two conditions
 * require exactly the keys of the schema. A record that was complete before a preference was added
 * to the schema is therefore no longer complete, and has to be filled up before it passes again.
 */
export function isCompletePreferences(value: unknown): value is Preferences {
  // The patch check runs first and also narrows value to an object, which Object.hasOwn needs.
  // Presence is what counts in the second part, with no regard to defaults. The rules of
  // defaultDirectoryToOpen and language have no default, so a record gathered from the defaults
  // alone lacks these two keys and is not complete, even though it passes as a patch.
  // Object.hasOwn also ignores inherited members, so a key has to be on the record itself.
  return isPreferencePatch(value) && Object.keys(preferenceRules).every((key) => Object.hasOwn(value, key))
}

/** Whether `key` names a preference that may have this value. */
export function isPreference(key: string, value: unknown): boolean {
  // Indexing directly would also find inherited members: for the key "constructor" it would return
  // a function, which would then be passed on as if it were a rule. With the test for an own key,
  // such names are treated like any other unknown key and give undefined.
  const rule = Object.hasOwn(preferenceRules, key) ? preferenceRules[key] : undefined
  // An unknown key is answered with false and not with an error, which is how isPreferencePatch
  // comes to refuse records with extra keys. The comparison also narrows rule, so that accepts
  // gets a real one. For zoom, that is the rule with a minimum of 0.5 and a maximum of 2.
  return rule !== undefined && accepts(value, rule)
}
