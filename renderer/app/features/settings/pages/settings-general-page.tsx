/*
 * Builds the general settings page from a hook for the notification preferences and one for the
 * appearance. Their values flow into controlled rows, and a change goes straight from a row to the
 * matching setter. The page counts as loading while either of the two loads. The login row brings
 * its own hook and shows its own loading state, so a slow answer there does not hold up the rest.
 */
import { AppWindow, ExternalLink, Image, LogIn, PanelTop, SunMoon } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Button, Switch } from '#packages/ui/index.ts'
import type { Theme } from '#shared/preferences/appearance-preferences.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { AppIconPicker } from '../app-icon-picker.tsx'
import { OptionSelect, type SelectOption } from '../option-select.tsx'
import { rowOf } from '../row-of.tsx'
import { SettingsPageShell, SettingsRow, SettingsSection } from '../settings-layout.tsx'
import { settingsPageLabel } from '../settings-pages.ts'
import { SETTINGS } from '../settings-registry.ts'
import { SwitchRow } from '../switch-row.tsx'
import { useAppearancePreferences } from '../use-appearance-preferences.ts'
import { useLaunchAtLogin } from '../use-launch-at-login.ts'
import { useNotificationPreferences } from '../../../base/preferences/use-notification-preferences.ts'

/**
 * Opens the Login Items pane of the macOS System Settings; the scheme means nothing on other
 * systems.
 */
const LOGIN_ITEMS_SETTINGS_URL = 'x-apple.systempreferences:com.apple.LoginItems-Settings.extension'

/**
 * The order is the one shown, and the page's keyboard test counts its steps by it: dark has to
 * stay two below system.
 */
const THEME_OPTIONS: SelectOption<Theme>[] = [
  { value: 'system', label: 'System' },
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' }
]

/** Where the app can be reached, and how it looks. */
export function SettingsGeneralPage() {
  // Away from the Mac, the rows for login, menu bar and app icon are left out, so the floating
  // widget and the theme remain.
  const isMac = window.desktopBridge.platform === 'darwin'
  const notifications = useNotificationPreferences()
  const appearance = useAppearancePreferences()
  // The defaults fill in for a missing record as well as for a single missing field, while a
  // stored false is kept. With { floatingWidgetVisible: true } both switches are on; with no
  // record the widget is off and the menu bar on.
  const { floatingWidgetVisible = false, menuBarVisible = true } = notifications.preferences ?? {}
  const { theme = 'system', appIcon = 'midnight' } = appearance.preferences ?? {}

  return (
    <SettingsPageShell
      title={settingsPageLabel('/settings/general')}
      description={translate('desktop:settings.general.description', 'Keep Kiroa within reach and choose how it looks.')}
      isLoading={notifications.isLoading || appearance.isLoading}
    >
      <SettingsSection title="Desktop shortcuts">
        {isMac && <LaunchAtLoginRow />}
        <SwitchRow
          id="floatingWidget"
          icon={AppWindow}
          checked={floatingWidgetVisible}
          onCheckedChange={notifications.setFloatingWidgetVisible}
        />
        {isMac && <SwitchRow id="menuBar" icon={PanelTop} checked={menuBarVisible} onCheckedChange={notifications.setMenuBarVisible} />}
      </SettingsSection>
      <SettingsSection title="Appearance">
        <SettingsRow
          {...rowOf('theme', SunMoon)}
          action={
            <OptionSelect
              label={SETTINGS.theme.title}
              options={THEME_OPTIONS}
              value={theme}
              onChange={appearance.setTheme}
              className="w-32"
            />
          }
        />
        {isMac && (
          <SettingsRow {...rowOf('appIcon', Image)} alignTop>
            <AppIconPicker value={appIcon} onChange={appearance.setAppIcon} />
          </SettingsRow>
        )}
      </SettingsSection>
    </SettingsPageShell>
  )
}

/**
 * Offers a button to the system's settings while approval is needed there, and a switch otherwise.
 * As a component of its own it runs its hook just where it is mounted, which is on a Mac.
 */
function LaunchAtLoginRow() {
  // Until the first answer state is undefined: the switch is off and disabled, and neither note
  // shows, since the one about support asks for an explicit false. { supported: true, enabled:
  // false, requiresApproval: true } gives the button and the warning.
  const { state, isLoading, isPending, setEnabled } = useLaunchAtLogin()
  // The click does not wait for the promise, so it goes to detach with a phrase that names the
  // action.
  const openSystemSettings = () => detach(window.desktopBridge.openExternal(LOGIN_ITEMS_SETTINGS_URL), 'open the login items')
  return (
    <SettingsRow
      {...rowOf('launchAtLogin', LogIn)}
      action={
        state?.requiresApproval ? (
          <Button variant="outline" onClick={openSystemSettings}>
            {translate('desktop:settings.general.launchAtLogin.openSettings', 'Open settings')}
            <ExternalLink aria-hidden />
          </Button>
        ) : (
          <Switch
            aria-label={SETTINGS.launchAtLogin.title}
            checked={state?.enabled ?? false}
            disabled={isLoading || isPending || !state?.supported}
            onCheckedChange={setEnabled}
          />
        )
      }
    >
      {state?.requiresApproval && (
        <p className="pt-1 text-table-cell text-warning">
          {translate(
            'desktop:settings.general.launchAtLogin.requiresApproval',
            'Kiroa is turned off in System Settings → General → Login Items. Turn it on there to open Kiroa at login.'
          )}
        </p>
      )}
      {state?.supported === false && (
        <p className="pt-1 text-x-small text-secondary">
          {translate('desktop:settings.general.launchAtLogin.unsupported', 'Available in the installed Kiroa app.')}
        </p>
      )}
    </SettingsRow>
  )
}
