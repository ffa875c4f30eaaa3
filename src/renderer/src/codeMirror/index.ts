import { history, insertNewlineKeepIndent, invertedEffects, standardKeymap } from '@codemirror/commands'
import { syntaxHighlighting } from '@codemirror/language'
import { Compartment, EditorState, type Extension, StateEffect, type Text } from '@codemirror/state'
import { EditorView, highlightActiveLine, highlightSpecialChars, keymap, lineNumbers } from '@codemirror/view'
import { tagHighlighter, tags } from '@lezer/highlight'
import { copiedSource, editTab, type KivoOptions, withoutLoneMarks } from 'kivo'
import type { SourcePosition } from '#common/applicationState/records'
import { changedPart } from '../documentText/changedPart'
import { caretInView } from './caretInView'
import { dragSelected } from './dragSelected'
import { highlightInView } from './highlightInView'
import { type MathSyntaxes, markdownMath, mathTags } from './markdownMath'
import './sourceCode.css'

export interface SourceSettings extends MathSyntaxes {
  readonly sourceCodeLineNumbers: boolean
  readonly textDirection: string
  /** What the Tab key inserts. */
  readonly tabSize: KivoOptions['tabSize']
  /** The accessible name. */
  readonly label: string
}

const UNDO_STEPS = 500
/** From this many characters on, keeping a tree of the whole text slows the keys. */
const LONG_TEXT = 150_000

/** The colours are in the style sheet. */
const highlighter = tagHighlighter([
  { tag: tags.heading, class: 'cm-heading' },
  { tag: tags.strong, class: 'cm-strong' },
  { tag: tags.emphasis, class: 'cm-em' },
  { tag: tags.strikethrough, class: 'cm-strikethrough' },
  { tag: tags.quote, class: 'cm-quote' },
  { tag: tags.link, class: 'cm-link' },
  { tag: [tags.url, tags.labelName, tags.string, tags.attributeName], class: 'cm-url' },
  { tag: tags.monospace, class: 'cm-code' },
  { tag: [tags.comment, tags.documentMeta], class: 'cm-comment' },
  { tag: [tags.keyword, tags.tagName, tags.number, tags.atom, tags.character], class: 'cm-keyword' },
  { tag: [tags.processingInstruction, tags.contentSeparator, tags.bracket, tags.escape], class: 'cm-mark' },
  { tag: mathTags.inline, class: 'math-inline' },
  { tag: mathTags.block, class: 'math-block' },
  { tag: mathTags.mark, class: 'formatting-math' },
])

/** Comes with a change that takes over what another program wrote. False when that is undone, true again when it is redone. */
export const holdsFile = StateEffect.define<boolean>()

/** Undo and redo have no keys here: the application's own reach the view as commands. */
const BASE: Extension = [
  // A lone carriage return is a character of the file like any other, and is shown as one.
  EditorState.lineSeparator.of('\n'),
  EditorView.clipboardInputFilter.of(withLineFeeds),
  highlightSpecialChars(),
  history({ minDepth: UNDO_STEPS }),
  invertedEffects.of(({ effects }) =>
    effects.flatMap((effect) => (effect.is(holdsFile) ? holdsFile.of(!effect.value) : [])),
  ),
  keymap.of([
    { key: 'Enter', run: insertNewlineKeepIndent, shift: insertNewlineKeepIndent },
    ...standardKeymap,
  ]),
  EditorView.lineWrapping,
  highlightActiveLine(),
  syntaxHighlighting(highlighter),
  dragSelected,
  caretInView,
  EditorView.domEventHandlers({
    contextmenu(event) {
      event.stopPropagation()
      return true
    },
    paste({ clipboardData }, view) {
      const source = clipboardData && copiedSource(clipboardData)
      if (source && !view.state.readOnly)
        view.dispatch(view.state.replaceSelection(withoutLoneMarks(source)), {
          scrollIntoView: true,
          userEvent: 'input.paste',
        })
      return Boolean(source)
    },
    // A dropped file is for the window to open; its content is not inserted.
    drop: ({ dataTransfer }) => Boolean(dataTransfer?.files.length),
  }),
]

const settings = new Compartment()

export function createSourceState(text: string, wanted: SourceSettings): EditorState {
  return EditorState.create({ doc: text, extensions: [BASE, settings.of(extensionsFor(wanted, text))] })
}

export function changeSettings({ doc }: EditorState, wanted: SourceSettings): StateEffect<unknown> {
  return settings.reconfigure(extensionsFor(wanted, doc))
}

function extensionsFor(wanted: SourceSettings, { length }: string | Text): Extension {
  const language = markdownMath(wanted)
  return [
    length < LONG_TEXT ? language : highlightInView(language, highlighter),
    keymap.of([
      {
        key: 'Tab',
        run: (view) => indent(view, wanted.tabSize, false),
        shift: (view) => indent(view, wanted.tabSize, true),
      },
    ]),
    wanted.sourceCodeLineNumbers ? lineNumbers() : [],
    EditorView.editorAttributes.of({ dir: wanted.textDirection }),
    EditorView.contentAttributes.of({ 'aria-label': wanted.label }),
  ]
}

/** Tab does the same as in the code of the rendered view. */
function indent(view: EditorView, tabSize: SourceSettings['tabSize'], unindent: boolean): boolean {
  const { doc, selection } = view.state
  const { anchor, head, from, to } = selection.main
  const start = doc.lineAt(from).from
  const lines = doc.sliceString(start, doc.lineAt(to).to)
  const edited = editTab(lines, anchor - start, head - start, tabSize, unindent)
  const change = changedPart(lines, edited.text)
  view.dispatch({
    changes: { from: start + change.from, to: start + change.to, insert: change.text },
    selection: { anchor: start + edited.anchor, head: start + edited.focus },
    userEvent: unindent ? 'delete.dedent' : 'input.indent',
    scrollIntoView: true,
  })
  return true
}

/** Text from outside gets the line breaks that documents have while they are open. */
export function withLineFeeds(text: string): string {
  return text.replaceAll('\r\n', '\n')
}

export function positionAt(text: Text, offset: number): SourcePosition {
  const { number, from } = text.lineAt(offset)
  return { line: number - 1, ch: offset - from }
}

/** A position outside the text is clamped to it. */
export function offsetOf(text: Text, { line, ch }: SourcePosition): number {
  const { from, length } = text.line(Math.max(1, Math.min(line + 1, text.lines)))
  return from + Math.max(0, Math.min(ch, length))
}
