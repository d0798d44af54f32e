export { noteContentFromMarkdown, noteContentToMarkdown } from './note-markdown.ts'
export { NOTE_FRAGMENT, noteContentToText, readNoteContent, writeNoteContent, type NoteContent } from './shared-note.ts'
