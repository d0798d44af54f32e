import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { reportEvent } from '#packages/openapi-client/index.ts'
import type { LaunchAtLoginState } from '#shared/preferences/launch-at-login.ts'

const LAUNCH_AT_LOGIN_QUERY_KEY = ['desktop', 'launch-at-login']

/** Whether the system opens the app at login, as the system itself says. */
export function useLaunchAtLogin() {
  const queryClient = useQueryClient()
  const { data: state, isLoading } = useQuery({
    queryKey: LAUNCH_AT_LOGIN_QUERY_KEY,
    queryFn: () => window.desktopBridge.settings.getLaunchAtLogin(),
    // Read again with every return to the window: the user may come from the system's own settings.
    staleTime: 0
  })

  const { mutate, isPending } = useMutation({
    mutationFn: (isEnabled: boolean) => window.desktopBridge.settings.setLaunchAtLogin(isEnabled),
    onSuccess: (answered) => queryClient.setQueryData(LAUNCH_AT_LOGIN_QUERY_KEY, answered),
    onError: () => void queryClient.invalidateQueries({ queryKey: LAUNCH_AT_LOGIN_QUERY_KEY }),
    onSettled: (answered, _error, isEnabled) =>
      reportEvent('launch_at_login', 'changed', { requested: isEnabled ? 'on' : 'off', outcome: launchAtLoginOutcome(answered) })
  })
  return { state, isLoading, isPending, setEnabled: (isEnabled: boolean) => mutate(isEnabled) }
}

export function launchAtLoginOutcome(state: LaunchAtLoginState | undefined): string {
  if (!state) return 'failed'
  if (!state.supported) return 'unsupported'
  if (state.requiresApproval) return 'requires_approval'
  return state.enabled ? 'enabled' : 'disabled'
}
