/*
 * Holds the built-in entries of the "/" menu as a table of texts, search words, icon, group, a
 * check and an action. getSlashMenuItems runs each check against the editor, drops the entries
 * that fail, and wraps the action as the entry's onSelect. The action therefore runs after the
 * typed "/" and query have been removed. The texts are translated once, when the module loads.
 */
import type { Editor } from '@tiptap/core'
import { translate } from '#packages/i18n/index.ts'
import { addEmojiTrigger } from '../../actions/emoji-trigger.tsx'
import { hasAnyExtension, schemaHasNode } from '../../document/editor-abilities.ts'
import {
  BlockquoteIcon,
  Code2Icon,
  CodeBlockIcon,
  HeadingOneIcon,
  HeadingThreeIcon,
  HeadingTwoIcon,
  ListIcon,
  ListOrderedIcon,
  ListTodoIcon,
  MinusIcon,
  SmilePlusIcon,
  TableIcon,
  TypeIcon
} from '../../ui/icons.ts'
import type { SuggestionItem } from '../suggestion/suggestion-item.ts'

/**
 * onSelect is left out because getSlashMenuItems builds it from action. check and action are taken
 * off there and never reach the list.
 */
interface SlashMenuItemDefinition extends Omit<SuggestionItem, 'onSelect'> {
  /**
   * Runs again whenever the entries are fetched, so it should stay cheap and change nothing.
   */
  check: (editor: Editor) => boolean
  action: (editor: Editor) => void
}

/**
 * The translated name is also the key by which entries are grouped. Two groups translated to the
 * same word would be drawn as one.
 */
const STYLE = translate('pkg-editor:useSlashDropdownMenu.group.style', 'Style')
const INSERT = translate('pkg-editor:useSlashDropdownMenu.group.insert', 'Insert')

/**
 * The key part need not equal the entry's key in the table: heading_1 uses heading1. The second
 * argument of translate is the English text.
 */
const texts = (keyPart: string, title: string, subtext: string) => ({
  title: translate(`pkg-editor:useSlashDropdownMenu.${keyPart}.title`, title),
  subtext: translate(`pkg-editor:useSlashDropdownMenu.${keyPart}.subtext`, subtext)
})

/**
 * Takes the name first and the editor later, so that hasNode('table') can stand directly as a
 * check.
 */
const hasNode = (name: string) => (editor: Editor) => schemaHasNode(name, editor)

/** The entries of the "/" menu, in their order. */
export const slashMenuItemDefinitions = {
  text: {
    ...texts('text', 'Text', 'Regular text paragraph'),
    keywords: ['p', 'paragraph', 'text'],
    badge: TypeIcon,
    group: STYLE,
    check: hasNode('paragraph'),
    // The chain gathers its steps into one transaction, which is dispatched only by run. Without
    // run nothing would happen.
    action: (editor) => editor.chain().focus().setParagraph().run()
  },
  heading_1: {
    ...texts('heading1', 'Heading 1', 'Top-level heading'),
    keywords: ['h', 'heading1', 'h1'],
    badge: HeadingOneIcon,
    group: STYLE,
    check: hasNode('heading'),
    // Toggling means that choosing Heading 1 inside a level 1 heading turns it back into a
    // paragraph, while a level 2 heading becomes level 1.
    action: (editor) => editor.chain().focus().toggleHeading({ level: 1 }).run()
  },
  heading_2: {
    ...texts('heading2', 'Heading 2', 'Key section heading'),
    keywords: ['h2', 'heading2', 'subheading'],
    badge: HeadingTwoIcon,
    group: STYLE,
    check: hasNode('heading'),
    // The query "subheading" finds this entry and Heading 3 by keyword alone. Both rank equal, and
    // the stable sort keeps them in table order.
    action: (editor) => editor.chain().focus().toggleHeading({ level: 2 }).run()
  },
  heading_3: {
    ...texts('heading3', 'Heading 3', 'Subsection and group heading'),
    keywords: ['h3', 'heading3', 'subheading'],
    badge: HeadingThreeIcon,
    group: STYLE,
    check: hasNode('heading'),
    action: (editor) => editor.chain().focus().toggleHeading({ level: 3 }).run()
  },
  bullet_list: {
    ...texts('bulletList', 'Bullet List', 'List with unordered items'),
    keywords: ['ul', 'li', 'list', 'bulletlist', 'bullet list'],
    badge: ListIcon,
    group: STYLE,
    check: hasNode('bulletList'),
    // Inside a bullet list the same command takes the items out of it again.
    action: (editor) => editor.chain().focus().toggleBulletList().run()
  },
  ordered_list: {
    ...texts('orderedList', 'Numbered List', 'List with ordered items'),
    keywords: ['ol', 'li', 'list', 'numberedlist', 'numbered list'],
    badge: ListOrderedIcon,
    group: STYLE,
    check: hasNode('orderedList'),
    action: (editor) => editor.chain().focus().toggleOrderedList().run()
  },
  task_list: {
    ...texts('taskList', 'To-do list', 'List with tasks'),
    keywords: ['tasklist', 'task list', 'todo', 'checklist'],
    badge: ListTodoIcon,
    group: STYLE,
    check: hasNode('taskList'),
    action: (editor) => editor.chain().focus().toggleTaskList().run()
  },
  quote: {
    ...texts('quote', 'Blockquote', 'Blockquote block'),
    keywords: ['quote', 'blockquote'],
    badge: BlockquoteIcon,
    group: STYLE,
    check: hasNode('blockquote'),
    // Wraps the selected blocks instead of changing their type, so a paragraph stays a paragraph
    // inside the quote.
    action: (editor) => editor.chain().focus().toggleBlockquote().run()
  },
  code_block: {
    ...texts('codeBlock', 'Code Block', 'Code block with syntax highlighting'),
    keywords: ['code', 'pre'],
    badge: CodeBlockIcon,
    group: STYLE,
    check: hasNode('codeBlock'),
    // The second name is what a code block turns back into when the entry is chosen inside one.
    // Both names are looked up in the schema, and an unknown one throws, which the check prevents
    // for codeBlock.
    action: (editor) => editor.chain().focus().toggleNode('codeBlock', 'paragraph').run()
  },
  emoji: {
    ...texts('emoji', 'Emoji', 'Insert an emoji'),
    keywords: ['emoji', 'emoticon', 'smiley'],
    badge: SmilePlusIcon,
    group: INSERT,
    // Asks for extensions by name, where the other entries ask for a node in the schema. Either of
    // the two is enough.
    check: (editor) => hasAnyExtension(editor, ['emoji', 'emojiPicker']),
    action: (editor) => addEmojiTrigger(editor)
  },
  divider: {
    ...texts('divider', 'Separator', 'Horizontal line to separate content'),
    keywords: ['hr', 'horizontalRule', 'line', 'separator'],
    badge: MinusIcon,
    group: INSERT,
    check: hasNode('horizontalRule'),
    action: (editor) => editor.chain().focus().setHorizontalRule().run()
  },
  table: {
    ...texts('table', 'Table', 'Insert a table'),
    keywords: ['table', 'grid', 'rows', 'columns'],
    badge: TableIcon,
    group: INSERT,
    check: hasNode('table'),
    // The header row counts among the three, which leaves two rows for the body.
    action: (editor) => editor.chain().focus().insertTable({ rows: 3, cols: 3, withHeaderRow: true }).run()
  },
  html_block: {
    ...texts('htmlBlock', 'HTML', 'Embed an uploaded HTML file'),
    keywords: ['html', 'embed', 'iframe', 'artifact', 'upload'],
    badge: Code2Icon,
    group: INSERT,
    // The order matters: without the node there may be no htmlBlock storage, and reading
    // hasNodeView from it would throw.
    check: (editor) => schemaHasNode('htmlBlock', editor) && editor.storage.htmlBlock.hasNodeView,
    action: (editor) => editor.chain().focus().setHtmlBlock({ html: '' }).run()
  }
} satisfies Record<string, SlashMenuItemDefinition>

/**
 * Derived from the table, so a new entry can at once be named in enabledItems and itemGroups. This
 * works because satisfies checks the entries without widening their keys to string.
 */
export type SlashMenuItemKey = keyof typeof slashMenuItemDefinitions
