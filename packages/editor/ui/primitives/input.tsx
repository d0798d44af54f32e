/*
 * Gives the text field and the group around it the editor's classes, and adds the caller's class
 * to them.
 */
import type { ComponentProps } from 'react'
import { joinClassNames } from '../join-class-names.ts'
import { styledDiv } from './styled-div.tsx'

export function EditorInput({ className, ...props }: ComponentProps<'input'>) {
  return <input className={joinClassNames('editor-input', className)} {...props} />
}

export const EditorInputGroup = styledDiv('EditorInputGroup', 'editor-input-group')
