/*
 * Draws one link of the sidebar's navigation, an icon beside a label that is cut off when too
 * long. The caller decides whether it is active, and hears of a click through onNavigate.
 */
import { Link } from '@tanstack/react-router'
import type { LucideIcon } from 'lucide-react'
import { cn } from '#packages/ui/index.ts'
import { SIDEBAR_ROW } from '../../base/navigation/sidebar-row.ts'

export interface NavItem {
  to: '/events'
  label: string
  icon: LucideIcon
}

interface NavRowProps {
  item: NavItem
  active: boolean
  onNavigate?: (() => void) | undefined
}

/** A link to one of the window's main pages. */
export function NavRow({ item: { to, label, icon: Icon }, active, onNavigate }: NavRowProps) {
  return (
    <Link to={to} onClick={onNavigate} data-active={active} className={cn(SIDEBAR_ROW, 'h-8 font-medium')}>
      <Icon aria-hidden />
      <span className="truncate">{label}</span>
    </Link>
  )
}
