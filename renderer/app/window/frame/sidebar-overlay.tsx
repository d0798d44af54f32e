import { Dialog } from 'radix-ui'
import { useRef, type RefObject } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { cn, SHEET_LAYER_CLASS } from '#packages/ui/index.ts'
import { AppSidebar } from '../sidebar/app-sidebar.tsx'
import type { SignOut } from '../../base/session/use-auth.ts'
import './frame.css'

interface SidebarOverlayProps {
  isOpen: boolean
  onClose(): void
  onLogout: SignOut
  onSearch(): void
  /** Gets the focus back, unless the user went on to another page. */
  toggle: RefObject<HTMLElement | null>
}

/** The sidebar over the page, where there is no room beside it. */
export function SidebarOverlay({ isOpen, onClose, onLogout, onSearch, toggle }: SidebarOverlayProps) {
  const hasNavigated = useRef(false)
  return (
    <Dialog.Root open={isOpen} onOpenChange={(open) => !open && onClose()}>
      <Dialog.Portal>
        <Dialog.Overlay asChild>
          <button
            type="button"
            tabIndex={-1}
            aria-label={translate('desktop:sidebar.close', 'Close sidebar')}
            onClick={onClose}
            className={cn('sidebar-backdrop fixed inset-0 cursor-default! bg-(--overlay)', SHEET_LAYER_CLASS)}
          />
        </Dialog.Overlay>
        <Dialog.Content
          aria-describedby={undefined}
          onOpenAutoFocus={() => (hasNavigated.current = false)}
          onCloseAutoFocus={(event) => {
            event.preventDefault()
            if (!hasNavigated.current) toggle.current?.focus()
          }}
          className={cn(
            'sidebar-overlay fixed inset-y-0 left-0 border-r bg-navigation dark:border-light shadow-xl outline-none',
            SHEET_LAYER_CLASS
          )}
        >
          <Dialog.Title className="sr-only">{translate('desktop:sidebar.title', 'Navigation')}</Dialog.Title>
          <AppSidebar
            onClose={onClose}
            onLogout={onLogout}
            onNavigate={() => {
              hasNavigated.current = true
              onClose()
            }}
            onSearch={onSearch}
          />
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
