import { startPage } from '../page/start-page.ts'
import './notification.css'
import { NotificationRoot } from './notification-root.tsx'

startPage('notification-root', <NotificationRoot />)
// The page waits empty for its notice, which is not to wait for the font.
for (const weight of [400, 500]) document.fonts.load(`${weight} 14px "Inter Variable"`).catch(() => {})
