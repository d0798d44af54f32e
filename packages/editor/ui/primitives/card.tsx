/*
 * Builds the parts of a card, each a `div` with its own class, to which the caller's class is
 * joined. The item group is written out by hand because it turns its orientation, vertical by
 * default, into a data attribute.
 */
import type { ComponentProps } from 'react'
import { joinClassNames } from '../join-class-names.ts'
import { styledDiv, type Orientation } from './styled-div.tsx'

/** The raised surface of a menu. */
export const Card = styledDiv('Card', 'editor-card')
export const CardHeader = styledDiv('CardHeader', 'editor-card-header')
export const CardBody = styledDiv('CardBody', 'editor-card-body')
export const CardGroupLabel = styledDiv('CardGroupLabel', 'editor-card-group-label')
export const CardFooter = styledDiv('CardFooter', 'editor-card-footer')

export function CardItemGroup({ orientation = 'vertical', className, ...props }: ComponentProps<'div'> & { orientation?: Orientation }) {
  return <div className={joinClassNames('editor-card-item-group', className)} data-orientation={orientation} {...props} />
}
