/*
 * Lays out an icon, a text and an arrow for a menu entry. The spacer has no size, so in a flex row
 * it takes the free room and pushes the arrow to the far end.
 */
import type { ComponentType } from 'react'
import { ChevronRightIcon } from '../icons.ts'
import { Spacer } from './spacer.tsx'

export interface SubmenuLabelProps {
  icon: ComponentType<{ className?: string }>
  label: string
}

/** What the entry shows that opens a submenu. */
export function SubmenuLabel({ icon: Icon, label }: SubmenuLabelProps) {
  return (
    <>
      <Icon className="editor-button-icon" />
      <span className="editor-button-text">{label}</span>
      <Spacer />
      <ChevronRightIcon className="editor-button-icon" />
    </>
  )
}
