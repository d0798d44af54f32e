import { AppWindow, ExternalLink, Image, LogIn, PanelTop, SunMoon, type LucideIcon } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Button, Select, SelectContent, SelectItem, SelectTrigger, SelectValue, Switch } from '#packages/ui/index.ts'
import type { Theme } from '#shared/preferences/appearance-preferences.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { AppIconPicker } from '../app-icon-picker.tsx'
import { SettingsPageShell, SettingsRow, SettingsSection } from '../settings-layout.tsx'
import { settingsPageLabel } from '../settings-pages.ts'
import { SETTINGS } from '../settings-registry.ts'
import { useAppearancePreferences } from '../use-appearance-preferences.ts'
import { useLaunchAtLogin } from '../use-launch-at-login.ts'
import { useNotificationPreferences } from '../../../base/preferences/use-notification-preferences.ts'

const LOGIN_ITEMS_SETTINGS_URL = 'x-apple.systempreferences:com.apple.LoginItems-Settings.extension'

const THEME_OPTIONS: readonly { value: Theme; label: string }[] = [
  { value: 'system', label: 'System' },
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' }
]

/** Where the app can be reached, and how it looks. */
export function SettingsGeneralPage() {
  const isMac = window.desktopBridge.platform === 'darwin'
  const notifications = useNotificationPreferences()
  const appearance = useAppearancePreferences()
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
        <SettingsRow
          {...rowOf('floatingWidget', AppWindow)}
          action={
            <Switch
              aria-label={SETTINGS.floatingWidget.title}
              checked={floatingWidgetVisible}
              onCheckedChange={notifications.setFloatingWidgetVisible}
            />
          }
        />
        {isMac && (
          <SettingsRow
            {...rowOf('menuBar', PanelTop)}
            action={
              <Switch aria-label={SETTINGS.menuBar.title} checked={menuBarVisible} onCheckedChange={notifications.setMenuBarVisible} />
            }
          />
        )}
      </SettingsSection>
      <SettingsSection title="Appearance">
        <SettingsRow
          {...rowOf('theme', SunMoon)}
          action={
            <Select
              value={theme}
              onValueChange={(chosen) => {
                const option = THEME_OPTIONS.find(({ value }) => value === chosen)
                if (option) appearance.setTheme(option.value)
              }}
            >
              <SelectTrigger aria-label={SETTINGS.theme.title} className="w-32">
                <SelectValue />
              </SelectTrigger>
              <SelectContent>
                {THEME_OPTIONS.map(({ value, label }) => (
                  <SelectItem key={value} value={value}>
                    {label}
                  </SelectItem>
                ))}
              </SelectContent>
            </Select>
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

function LaunchAtLoginRow() {
  const { state, isLoading, isPending, setEnabled } = useLaunchAtLogin()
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

/** What the registry says of a setting, with its icon on a tile. */
function rowOf(id: keyof typeof SETTINGS, Icon: LucideIcon) {
  const { title, description } = SETTINGS[id]
  const leading = (
    <span aria-hidden className="flex size-9 shrink-0 items-center justify-center rounded-control border bg-secondary text-secondary">
      <Icon className="size-4" />
    </span>
  )
  return { id, title, description, leading }
}
