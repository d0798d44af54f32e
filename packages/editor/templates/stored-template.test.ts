/*
 * Checks that template nodes survive being written as HTML and read again, that loading is not
 * reported as an edit, and how foreign or broken markup is read. Small builders make the JSON
 * documents, and `opened` turns either JSON or HTML into a live editor. The round trip compares
 * two editors: one made from JSON, and one made from the HTML of the first.
 */
import { Editor, type JSONContent } from '@tiptap/core'
import { describe, expect, it, onTestFinished } from 'vitest'
import { testEditor } from '../document/test-editor.ts'
import { mailExtensions } from '../try-out/templates/template-extensions.ts'
import { formatCustomVariable, variablePlugin } from './index.ts'

const text = (text: string, marks?: JSONContent['marks']) => ({ type: 'text', text, marks })
const node = (type: string, attrs?: object, ...content: JSONContent[]) => ({ type, attrs, content })
const line = (...content: JSONContent[]) => node('paragraph', {}, ...content)
const variable = (value: string, fallbackValue?: string) => node('variable', { value, fallbackValue })
/**
 * The value goes through the formatter, so that a prompt beginning like an id is escaped as it
 * would be in a real token.
 */
const slot = (prompt: string, id: string | null = null) => node('customVariable', { value: formatCustomVariable({ id, prompt }) })
/**
 * `attrs` is spread after the default `blockId`, so a case can replace it, as the nested
 * conditional with id `d` does. Each branch takes a list of inline nodes, which may be empty.
 */
const inline = (attrs: object, yes: JSONContent[], no: JSONContent[]) =>
  node('conditionalBlock', { blockId: 'a', ...attrs }, node('conditionalIfBranch', {}, ...yes), node('conditionalElseBranch', {}, ...no))
/**
 * Unlike `inline`, each branch takes one block, and the caller has to give the `blockId` itself.
 */
const block = (attrs: object, yes: JSONContent, no: JSONContent) =>
  node('conditionalBlockLevel', attrs, node('conditionalBlockLevelIfBranch', {}, yes), node('conditionalBlockLevelElseBranch', {}, no))

/**
 * Tiptap fires `onCreate` after the constructor has returned, so a test that awaits this sees the
 * finished document and `editor` is assigned by then. The editor is destroyed when the test ends,
 * whether it passed or not.
 */
const opened = (content: string | JSONContent, extensions = mailExtensions) =>
  new Promise<Editor>((resolve) => {
    const editor = new Editor({ extensions, content, onCreate: () => resolve(editor) })
    onTestFinished(() => editor.destroy())
  })

describe('a template that is stored and opened again', () => {
  it.each<[string, JSONContent]>([
    ['variables', line(text('Hi '), variable('{{a}}'), variable("{{a || x['b||c']}}"), text('!'))],
    ['a fallback with quotes, backslashes and braces', line(variable('{{a || b}}', ' say "hi" \\ }} <b> '))],
    ['slots', line(slot('Greet'), slot('Close', 'end-1'), slot(''))],
    ['a prompt that begins like an id', line(slot('#tag: go'), slot('##two : go'), slot('#tag: go', 'a'))],
    ['a prompt of several lines', line(text('a '), slot('One\n\n  two'), text(' b'))],
    ['prompts with braces', line(slot('Name {{a}} and {{b}}'), slot('Close }} here'), slot('As {json}'))],
    ['a prompt that looks like two tokens', line(slot('Close }} and open {{ again'))],
    ['a placeholder with a run of spaces', line(node('placeholder', { value: '{{*a  b}}' }))],
    ['a bold placeholder', line({ ...node('placeholder', { value: '{{* the <city> }}' }), marks: [{ type: 'bold' }] })],
    ['a bold prompt with braces', line({ ...slot('Name {{a}}'), marks: [{ type: 'bold' }] })],
    [
      'a conditional with spaces at its borders',
      line(text('a'), inline({ field: 'f', value: '007' }, [text(' yes '), variable('{{a}}')], []))
    ],
    [
      'nested conditionals',
      block(
        { blockId: 'b', field: '1', operator: 'INCLUDES_ANY', values: ['a,b', '"c"'] },
        block({ blockId: 'c', operator: 'IS_EMPTY' }, line(slot('Greet')), line()),
        line(inline({ value: '' }, [inline({ blockId: 'd' }, [text('x')], [text('y')])], [text('z', [{ type: 'bold' }])]))
      )
    ],
    [
      'references',
      line(node('formula', { id: '12' }), node('slackMention', { ref: 'a b@c>%' }), node('skillChip', { id: '1', label: 'true' }))
    ],
    ['a signature', node('signatureBlock', { class: 'kiroa-signature-container wide' }, line(text('Ada')), line(text('Sales')))],
    ['spacing', node('paragraph', { lineHeight: '1.15', spaceAfter: '8px' }, text('a'))],
    [
      'a highlight in a font',
      line(
        text('a', [
          { type: 'textStyle', attrs: { fontSize: '14pt' } },
          { type: 'highlight', attrs: { color: 'red' } }
        ])
      )
    ]
  ])('keeps %s', async (_, content) => {
    const written = await opened(node('doc', {}, content))
    // Throws if the built document breaks the schema, so that a wrong fixture fails here and does
    // not pass for a fault of the round trip.
    written.state.doc.check()
    const read = await opened(written.getHTML())
    // The framework reads a style that is not set as empty.
    const meaningOf = (editor: Editor) => JSON.stringify(editor.getJSON()).replace(/"(color|fontFamily)":""/g, '"$1":null')
    // The comparison is with the first editor's JSON and not with `content`, because the editor
    // fills in default attributes that the fixtures leave out.
    expect(meaningOf(read)).toBe(meaningOf(written))
  })

  it('is no change to the host, unlike what is typed and removed afterwards', async () => {
    // All three callbacks write to one list, so the test also fixes the order in which they are
    // called.
    const reports: string[] = []
    const report = ({ type, fullMatch }: { type: string; fullMatch: string }) => reports.push(`${type} ${fullMatch}`)
    const callbacks = {
      onVariableInsert: report,
      onVariableRemove: report,
      onVariablesChange: (keys: string[]) => reports.push(keys.join())
    }
    // The plain plugin is taken out first; otherwise it would be registered a second time beside
    // the configured one.
    const editor = await opened('<p>{{a}}</p>', [
      ...mailExtensions.filter((one) => one !== variablePlugin),
      variablePlugin.configure({ callbacks })
    ])
    // The token has become a node on loading, and that conversion must not be a step that the user
    // could undo.
    expect([editor.state.doc.toString(), editor.can().undo()]).toEqual(['doc(paragraph(variable))', false])

    // The first node fills positions 1 to 2, so the second `{{a}}` lands right after it. Removing
    // the first then leaves one copy: the set of keys in the document is the same throughout, and
    // nothing is reported.
    editor.commands.insertContentAt(2, '{{a}}')
    editor.commands.deleteRange({ from: 1, to: 2 })
    expect(reports).toEqual([])
    // This replaces the last `{{a}}`, so now a key really goes and another comes. The insertion is
    // reported before the removal, and the list of keys follows once, after both.
    editor.commands.insertContentAt({ from: 1, to: 2 }, '{{*b}}')
    expect(reports).toEqual(['INSERT {{*b}}', 'REMOVE {{a}}', '{{*b}}'])
  })
})

describe('markup from elsewhere', () => {
  // The line breaks and spaces between the tags imitate indented markup; they must not turn up as
  // text in the result.
  const branches = (yes: string) =>
    `<div data-type="conditional-block">\n <div data-type="conditional-if-branch">${yes}</div>\n <div data-type="conditional-else-branch"></div>\n</div>`
  const conditional = (yes: string) => `conditionalBlock(conditionalIfBranch(${yes}), conditionalElseBranch)`

  // Blocks inside an inline branch are flattened, and paragraphs, list items and cells are parted
  // by a `hardBreak`. In the token cases, `{{! a {{*b}} c}}` ends at the first closing braces, so
  // ` c}}` stays text, and a single `}` keeps `{{*d}e}}` from being a placeholder.
  it.each([
    [branches('\n<p>a</p>\n<p>b</p>'), conditional('"a", hardBreak, "b"')],
    [branches('<ul><li><p>a</p></li><li>b</li></ul>'), conditional('"a", hardBreak, "b"')],
    [branches('<table><tr><td>a</td><td>b</td></tr></table>'), conditional('"a", hardBreak, "b"')],
    [branches('<blockquote><p>a</p><p>b</p></blockquote>'), conditional('"ab"')],
    ['<span data-type="formula" data-id="a b">&lt;=formula:c&gt;</span><span data-type="formula">d</span>', 'formula, "d"'],
    ['<span>{{! a}} and  {{b}}</span>', 'customVariable, " and ", variable'],
    ['{{! a {{*b}} c}} {{*d}e}} {{<b>f}}</b>', 'customVariable, " c}} {{*d}e}} {{", bold("f}}")'],
    ['{{*a}b {{c}}', '"{{*a}b ", variable'],
    ['<span style="font-weight: 400">a</span><span>b</span><span style="color: red">c</span>', '"ab", textStyle("c")'],
    ['<div class="kiroa-signature-container">a</div>', '"a"']
  ])('%s is read', async (html, content) => {
    // `toString` gives node types, marks and text but no attributes, so these cases check
    // structure only.
    expect((await opened(html)).state.doc.toString()).toBe(`doc(paragraph(${content}))`)
  })

  it('keeps broken attributes out, and tokens in code as text', async () => {
    const editor = await opened(
      '<p><span data-type="slack-mention" data-ref="%E0"></span><span data-type="conditional-block" data-values="[1]"></span></p><pre>{{a}}</pre>'
    )
    const [mention, conditional] = editor.state.doc.child(0).children
    // The undecodable reference is kept raw, a list holding a number is not taken as values, and
    // the missing operator becomes `EQUALS`.
    expect([mention?.attrs.ref, conditional?.attrs.values, conditional?.attrs.operator]).toEqual(['%E0', null, 'EQUALS'])
    expect(editor.state.doc.child(1).toString()).toBe('codeBlock("{{a}}")')
  })
})

it('a note has no place for any of it', () => {
  // Only entries of the list that are nodes themselves are compared by name; what an extension
  // bundles inside it is not looked at. The paragraph is checked separately, since its line height
  // is an attribute and not a node.
  const { schema } = testEditor('')
  const added = mailExtensions.filter(({ type, name }) => type === 'node' && name in schema.nodes)
  expect([added, schema.nodes.paragraph?.spec.attrs?.lineHeight]).toEqual([[], undefined])
})
