import { join } from 'node:path'
import { hostPlatform } from '#native/host/host-platform.ts'
import { app } from '#native/shell/app.ts'
import { readIconFile, type Image } from '#native/shell/image.ts'
import { IS_SOURCE_MODE } from '../../core/identity/app-identity.ts'

// Both 32 by 32 pixels.
const KIROA_TRAY_ICON_PNG =
  'iVBORw0KGgoAAAANSUhEUgAAACAAAAAgCAYAAABzenr0AAAACXBIWXMAAAAAAAAAAQCEeRdzAAABYUlEQVR4nO2Xz0pCQRSHJ0sUwkDfopJaSA9Q5CPkC9QiWrSwhYg9QYu2hbasFuVKQ/rzCLkukCBrmS3MF6jfQQSR8dw507lS4IFvd8/8vntn5t65xkzrj9UquAfNES5BKqA3AXLgDNxZxhhQ4Qah8O8xHI7pmQV58Mn0DnPFCTSZxmPL9Qug4Rg84EhLgO78RhhOrGsJFD3CP8CchgAtyK6HQJ4LlwjseIS3QExLoCoM74HloHCJwKMgnKZq0yVcIvDqGP4EFl3DJQLtgOA3sGsCVvxvBM7BwxA1cGL6WzMDZqTBUoHQ6t8I2KbgFJTAmpnAFLSZ64h3sAeiYQm4bsNnsBSGgORF9AWy2gLXAgGCXsVpTYFtoQDxAuJaAr6f4wMtAaqCh0DHKB1IqCKg7iGxoSVAlfCQYA+lPsdyehL7pv94XQTYY/mKsf+YXIAk14iaB1ugDG4tYzj9mExr4vUDyrjCx5DeGRgAAAAASUVORK5CYII='
const VIDEO_MENU_ICON_PNG =
  'iVBORw0KGgoAAAANSUhEUgAAACAAAAAgCAYAAABzenr0AAAACXBIWXMAAAAAAAAAAQCEeRdzAAAAuklEQVR4nGNgGAWjYBSMAlQgC8RrgPgTEP8nAYPUrwdidUotf0uixej4HdQcfEACiFdhk1hDoeUwjNVwIGAE4jggfgNVhwFIDXZc+CMWs5WAeDeaOgxADcvRDWcB4nwg/oJHDU0dcI4INTR1ADFqRh0wvB0w4ImQpGxIrYLoAxaziSqI1lPJASuxGc5ARFEMqsneUWg5yHAZHA6AAUkgXotLElSTgSqTjyRa/BHqc0KWj4JRMApGAQYAAFg7YqD/JYZsAAAAAElFTkSuQmCC'

let videoIcon: Image | undefined

export function loadMenuBarIcon(): Image {
  if (hostPlatform() === 'darwin') return templateImage(KIROA_TRAY_ICON_PNG)
  return readIconFile(join(app.getPath('resources'), IS_SOURCE_MODE ? '../build/icon.ico' : 'tray.ico'))
}

export function loadVideoMenuIcon(): Image {
  return (videoIcon ??= templateImage(VIDEO_MENU_ICON_PNG))
}

function templateImage(base64: string): Image {
  return { png: Buffer.from(base64, 'base64'), scaleFactor: 2, isTemplate: true }
}
