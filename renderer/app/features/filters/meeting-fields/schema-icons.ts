/*
 * Chooses the icon name of a schema field and maps such names to icon components, with List for a
 * name it does not know.
 */
import {
  Blend,
  Briefcase,
  Calendar,
  CircleChevronDown,
  Clock3,
  DollarSign,
  FileText,
  Folder,
  Hash,
  List,
  Mail,
  ScrollText,
  SquareCheck,
  SquareCheckBig,
  Users
} from 'lucide-react'
import { objectIdentifiersEqual, type ObjectIdentifier } from '#packages/list-filter/index.ts'
import type { FieldDescriptor, ObjectViewSchema } from '#packages/openapi-client/operations/index.ts'
import type { IconView } from '#packages/ui/index.ts'

/**
 * Names are looked up in lower case, so an entry with a capital letter would never be found.
 */
const ICONS: [icon: IconView, ...names: string[]][] = [
  [Hash, 'numbers', 'hash'],
  [FileText, 'text_field', 'textfield'],
  [Calendar, 'event'],
  [Folder, 'folder'],
  [SquareCheck, 'check_box', 'checkbox'],
  [SquareCheckBig, 'square-check-big'],
  [DollarSign, 'attach_money', 'attachmoney', 'circle-dollar-sign'],
  [ScrollText, 'scroll-text'],
  [Clock3, 'clock-3'],
  [CircleChevronDown, 'circle-chevron-down'],
  [Briefcase, 'briefcase-business', 'briefcase'],
  [Users, 'users'],
  [Blend, 'blend'],
  [Mail, 'mail']
]

export function getConversationSchemaIcon(name: string | null | undefined): IconView {
  // The search runs over the whole entry, icon included, but a text can equal just the names.
  // 'CheckBox' becomes 'checkbox' and gives SquareCheck; a missing name becomes '' and gives List.
  return ICONS.find((entry) => entry.includes(name?.toLowerCase() ?? ''))?.[0] ?? List
}

/** A reference has the icon of the records that it leads to. */
export function resolveFieldIconName(schema: ObjectViewSchema, descriptor: FieldDescriptor, target?: ObjectIdentifier): string | undefined {
  const own = descriptor.icon_name ?? undefined
  if (descriptor.field_type !== 'OBJECT_REFERENCE') return own
  const wanted = target ?? descriptor.object_identifier
  // An empty icon name counts as none here, so the reference falls back to its own icon.
  return Object.values(schema.objects).find(({ object_identifier }) => objectIdentifiersEqual(object_identifier, wanted))?.icon_name || own
}
