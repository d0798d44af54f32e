/*
 * Draws the transcript preview into its root element, locked to the dark theme.
 */
import { startPage } from '../page/start-page.ts'
import { TranscriptPreviewRoot } from './transcript-preview-root.tsx'

startPage('recording-nub-transcript-root', <TranscriptPreviewRoot />, { isAlwaysDark: true })
