/**
 * The look of the app, as a theme and an icon that vary independently.
 */
export type Theme = 'system' | 'light' | 'dark'

export type AppIcon = 'midnight' | 'cream' | 'violet' | 'azure' | 'evergreen'

export interface AppearancePreferences {
  theme: Theme
  appIcon: AppIcon
}
