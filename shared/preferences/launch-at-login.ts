/** Whether the system opens the app when the user logs in. */
export interface LaunchAtLoginState {
  supported: boolean
  enabled: boolean
  /** The user still has to allow it in the system's own settings. */
  requiresApproval: boolean
}
