/*
 * Shows a small panel from which the app can be dragged into a system permission list. It
 * announces itself as ready, receives the app's icon as an image source, and stays empty until
 * then. The drag begun in the page is cancelled and handed over to the bridge.
 */
import { ArrowUp, ChevronLeft } from 'lucide-react'
import { useEffect, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'

/** Asks the user to drag the app into the list above. Without the app's picture there is nothing to drag, and nothing to see. */
export function PermissionHelper({ permission }: { permission: string }) {
  const [icon, setIcon] = useState<string>()
  const { onAppIcon, ready, dismiss, startDrag } = window.systemAudioOverlay
  useEffect(() => {
    // Subscribing comes before ready(), so an icon sent in reply to it finds a listener. In the
    // other order it could be lost, and the panel would stay empty.
    const unsubscribe = onAppIcon(setIcon)
    ready()
    return unsubscribe
  }, [onAppIcon, ready])
  if (!icon) return null

  // The image is marked as not draggable, so a drag that begins on it moves the whole tile and
  // reaches its handler. Dismissing acts on the press itself, without waiting for the release.
  return (
    <section
      data-solid
      aria-label={translate('desktop:permissionHelper.label', '{{permission}} permission helper', { permission })}
      className="flex h-screen flex-col justify-center gap-1.5 rounded-2xl bg-primary px-3 text-primary inset-ring inset-ring-(--background-quaternary)"
    >
      <p className="flex items-center gap-2 text-[13px] leading-[14px] text-secondary">
        <ArrowUp aria-hidden className="mx-1.5 size-4 shrink-0 text-primary" />
        <span>
          {translate('desktop:permissionHelper.dragPrefix', 'Drag')} <b className="font-semibold text-primary">Kiroa</b>{' '}
          {translate('desktop:permissionHelper.dragMiddle', 'to the list above to allow')}{' '}
          <b className="font-semibold text-primary">{permission}</b>
        </span>
      </p>
      <div className="flex items-center gap-2">
        <button
          type="button"
          aria-label={translate('desktop:permissionHelper.dismiss', 'Dismiss helper')}
          className="grid size-7 shrink-0 place-items-center rounded-full bg-tertiary text-secondary hover:text-primary"
          onPointerDown={dismiss}
        >
          <ChevronLeft aria-hidden className="size-4" />
        </button>
        <div
          draggable
          role="button"
          tabIndex={0}
          aria-label={translate('desktop:permissionHelper.dragTarget', 'Drag Kiroa into the {{permission}} application list', {
            permission
          })}
          className="flex h-10 flex-1 cursor-grab items-center gap-2 rounded-[10px] bg-secondary px-1.5 text-[13px] font-medium inset-ring inset-ring-(--background-quaternary)"
          onDragStart={(event) => {
            // System Settings takes only the app's own file, which the main process has.
            event.preventDefault()
            // With the browser's own drag cancelled above, this one is the only drag under way.
            startDrag()
          }}
        >
          <img src={icon} alt="" draggable={false} className="size-7 rounded-md" />
          Kiroa
        </div>
      </div>
    </section>
  )
}
