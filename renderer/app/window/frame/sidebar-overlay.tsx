/*
 * Draws the navigation as a Radix modal dialog with a backdrop that closes on click. Whether it is
 * open belongs to the caller: this component gets `isOpen` and asks for a change through
 * `onClose`. There are three ways out, and they differ in who gets the focus next: a plain close,
 * a move to another page, and a switch to the search.
 */
import { Dialog } from 'radix-ui'
import type { RefObject } from 'react'
import { flushSync } from 'react-dom'
import { translate } from '#packages/i18n/index.ts'
import { cn, SHEET_LAYER_CLASS, useReturnToWriter } from '#packages/ui/index.ts'
import { AppSidebar } from '../sidebar/app-sidebar.tsx'
import type { SignOut } from '../../base/session/use-auth.ts'
import './frame.css'

interface SidebarOverlayProps {
  isOpen: boolean
  onClose(): void
  onLogout: SignOut
  onSearch(): void
  /** Gets the focus back, unless the user wrote before or went on to another page. */
  toggle: RefObject<HTMLElement | null>
}

/** The sidebar over the page, where there is no room beside it. */
export function SidebarOverlay({ isOpen, onClose, onLogout, onSearch, toggle }: SidebarOverlayProps) {
  // Radix's own return of the focus is prevented at `onCloseAutoFocus`, so where the focus goes
  // after closing rests with this hook.
  const leavePage = useReturnToWriter(isOpen, toggle)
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
          onCloseAutoFocus={(event) => event.preventDefault()}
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
              // Comes before the close, so that the hook knows of the leaving by the time `isOpen`
              // turns false.
              leavePage()
              onClose()
            }}
            onSearch={() => {
              // The search gives the focus back to where it finds it.
              flushSync(onClose)
              // `flushSync` has rendered the closed sidebar by now, so the search does not open
              // while the dialog still holds the focus.
              onSearch()
            }}
          />
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
