/*
 * Shows the signed-in user at the foot of a menu that leads to the settings or signs out. The user
 * comes from the session and the organization's name from a cached request, while `useSigningOut`
 * wraps the given `onLogout` with a busy state. That state swaps the arrow for a spinner and
 * disables the log-out item until the attempt ends.
 */
import { Link } from '@tanstack/react-router'
import { ChevronDown, LogOut, Settings } from 'lucide-react'
import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { apiClient } from '#packages/openapi-client/index.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  PersonAvatar,
  Spinner
} from '#packages/ui/index.ts'
import { detach } from '../../base/error-reporting/detach.ts'
import { displayNameOf } from '../../base/session/desktop-session.ts'
import { useCurrentUser } from '../../base/session/session-provider.tsx'
import { tellFailedSignOut } from '../../base/session/tell-failed-sign-out.ts'
import type { SignOut } from '../../base/session/use-auth.ts'

/**
 * 300,000 ms: within five minutes a new mount takes the name from the cache and asks no server.
 */
const ORGANIZATION_FRESH_MS = 5 * 60_000

/** Who is signed in and for whom, with the way to the settings and out. */
export function AppUserMenu({ onLogout }: { onLogout: SignOut }) {
  const user = useCurrentUser()
  const organization = useOrganizationName(user.organization_id)
  // The hook sits here and not in the menu's content, so the spinner in the trigger still shows
  // once the menu has closed.
  const { isSigningOut, signOut } = useSigningOut(onLogout)
  // May be empty. The email then takes the first line of the menu, and the second line is left out
  // so that it doesn't appear twice.
  const displayName = displayNameOf(user)
  const { first_name, last_name, email, avatar_url: avatar } = user

  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        aria-label={translate('desktop:accountMenu.open', 'Open account menu')}
        className="flex h-10 w-full items-center gap-2 rounded-control border border-transparent px-1 text-left outline-none transition-colors hover:bg-(--text-primary)/5 focus-visible:border-focus data-[state=open]:bg-(--text-primary)/5"
      >
        <PersonAvatar person={{ first_name, last_name, display_name: displayName, email, avatar }} size="md" />
        <span className="flex min-w-0 flex-1 flex-col">
          <span className="truncate text-table-cell font-medium">{displayName || email}</span>
          <span className="truncate text-caption text-secondary">{organization}</span>
        </span>
        {isSigningOut ? <Spinner /> : <ChevronDown aria-hidden className="mr-1 size-4 shrink-0 text-secondary" />}
      </DropdownMenuTrigger>
      <DropdownMenuContent side="top" align="start" sideOffset={6} className="min-w-56">
        <div className="px-2 py-1.5">
          <p className="truncate text-table-cell font-medium">{displayName || email}</p>
          {displayName && <p className="truncate text-caption text-secondary">{email}</p>}
        </div>
        <DropdownMenuSeparator />
        <DropdownMenuItem asChild>
          <Link to="/settings">
            <Settings aria-hidden />
            {translate('desktop:accountMenu.settings', 'Settings')}
          </Link>
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem disabled={isSigningOut} onSelect={() => detach(signOut(), 'log out')}>
          <LogOut aria-hidden />
          {translate('desktop:accountMenu.logOut', 'Log out')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * The id is part of the request's path, so another organization gets its own cache entry and not
 * the name of the former one.
 */
function useOrganizationName(organization_id: string): string {
  const { data } = apiClient.OrganizationService.useGetOrganization({
    requestOptions: { path: { organization_id } },
    queryOptions: { staleTime: ORGANIZATION_FRESH_MS }
  })
  // `||` and not `??`, so an empty name falls back to the general word too, as does a request that
  // is still loading or has failed.
  return data?.display_name || translate('desktop:accountMenu.organization', 'Organization')
}

/** Signing out waits for a recording and for notes to be saved, so it can take a moment; and it can fail. */
function useSigningOut(onLogout: SignOut) {
  const [isSigningOut, setIsSigningOut] = useState(false)
  const signOut = async () => {
    // Set before the wait, so that the item is disabled while `onLogout` runs and a second click
    // can't start it again.
    setIsSigningOut(true)
    try {
      await onLogout()
    } catch (error) {
      // The error ends here: the user is told, and the caller's `detach` doesn't get it as a
      // rejection.
      tellFailedSignOut(error)
    }
    // Reached after success and after a told failure alike, so the user can try again.
    setIsSigningOut(false)
  }
  return { isSigningOut, signOut }
}
