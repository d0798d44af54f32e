/*
 * Draws the source picker into its root element, locked to the dark theme.
 */
import { startPage } from '../page/start-page.ts'
import { SourcePickerRoot } from './source-picker-root.tsx'

startPage('recording-nub-source-picker-root', <SourcePickerRoot />, { isAlwaysDark: true })
