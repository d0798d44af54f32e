/*
 * Provides the top bar's buttons for the sidebar and for going back. Both are drawn by
 * `TopBarButton`, which gives them one look and a tooltip. The sidebar's state belongs to the
 * caller, while the way back is worked out from the chat panel's store and the router's history at
 * the moment of the click.
 */
import { useNavigate, useRouter } from '@tanstack/react-router'
import { ArrowLeft, PanelLeftClose, PanelLeftOpen, type LucideIcon } from 'lucide-react'
import type { ComponentProps } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { IconButton, Tooltip, TooltipContent, TooltipTrigger } from '#packages/ui/index.ts'
import { useAskKiroaPanelStore } from '../../features/chat-state/ask-kiroa-panel-store.ts'
import { detach } from '../../base/error-reporting/detach.ts'

interface SidebarToggleProps extends Pick<ComponentProps<'button'>, 'ref'> {
  isSidebarVisible: boolean
  onToggle(): void
}

/**
 * Holds no state: icon, label and `aria-expanded` all follow `isSidebarVisible`, so they can't
 * disagree. The `ref` lets the caller reach the button, for instance to focus it.
 */
export function SidebarToggle({ isSidebarVisible, onToggle, ref }: SidebarToggleProps) {
  return (
    <TopBarButton
      ref={ref}
      icon={isSidebarVisible ? PanelLeftClose : PanelLeftOpen}
      label={
        isSidebarVisible ? translate('desktop:frame.hideSidebar', 'Hide sidebar') : translate('desktop:frame.showSidebar', 'Show sidebar')
      }
      aria-expanded={isSidebarVisible}
      data-leaves-keyboard
      onClick={onToggle}
    />
  )
}

/** Leads from a meeting home, and from the full-page chat to where it was opened. */
export function BackButton({ isFullPageChat }: { isFullPageChat: boolean }) {
  const navigate = useNavigate()
  const { history } = useRouter()

  const goBack = () => {
    // Read before `close()` runs, so the choice below rests on the origin as it was while the chat
    // was open.
    const { originPath, close } = useAskKiroaPanelStore.getState()
    if (isFullPageChat) close()
    // With an origin of '/meetings/m' and three history entries this steps back one. A chat that
    // is the first entry has nothing behind it, so it leads to '/events', as does a click on a
    // page that isn't the chat.
    if (isFullPageChat && originPath && history.length > 1) history.back()
    else detach(navigate({ to: '/events' }), 'open the home page')
  }

  return (
    <TopBarButton
      icon={ArrowLeft}
      label={
        isFullPageChat ? translate('desktop:frame.backFromChat', 'Back from chat') : translate('desktop:frame.backHome', 'Back to home')
      }
      onClick={goBack}
    />
  )
}

/**
 * `props` is spread first, so the icon, label and classes set here win over the caller's. The
 * label serves as the tooltip and as the name for screen readers, since the button has no text.
 */
function TopBarButton({ icon, label, ...props }: { icon: LucideIcon; label: string } & ComponentProps<'button'>) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <IconButton
          {...props}
          icon={icon}
          variant="ghost"
          size="md"
          aria-label={label}
          className="size-7 text-secondary enabled:hover:bg-(--text-primary)/5"
        />
      </TooltipTrigger>
      <TooltipContent side="bottom" collisionPadding={8}>
        {label}
      </TooltipContent>
    </Tooltip>
  )
}
