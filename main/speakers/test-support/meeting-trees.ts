import { renameSync, writeFileSync } from 'node:fs'
import type { AppSnapshot, AxNode, BrowserWindow } from '#native/meeting-ax/meeting-ax-module.ts'
import type { PlayedApps } from '#native/meeting-ax/stand-in-meeting-ax.ts'

/* Made-up windows of the meeting apps. None of them was recorded from the real thing. */

export const MEET_URL = 'https://meet.google.com/abc-defg-hij'

export function node(role: string, fields: Partial<AxNode> = {}, ...children: AxNode[]): AxNode {
  // children comes after the fields, so it replaces any children given among them.
  return { role, ...fields, children }
}

export const text = (value: string) => node('AXStaticText', { value })

export function snapshotOf(...windows: AxNode[]): AppSnapshot {
  return { ok: true, windows, appVersion: '6.1', truncated: false }
}

export const zoomWindow = (...children: AxNode[]) => node('AXWindow', { title: 'Weekly sync - Zoom Meeting' }, ...children)

export function zoomTile(name: string, speaks = false): AxNode {
  // Speaking is part of the description here: a speaking Ann reads "Ann, Computer audio unmuted,
  // Active speaker".
  return node('AXTabGroup', { description: `${name}, Computer audio unmuted${speaks ? ', Active speaker' : ''}` })
}

export function teamsTile(name: string, speaks = false, ...children: AxNode[]): AxNode {
  // The frame is there in silence too; only its class tells that the person speaks.
  const frame = node('AXGroup', { classes: speaks ? ['vdi-frame-occlusion'] : [] })
  const label = node('AXGroup', { classes: ['vdi-occlusion'] }, text(name))
  return node('AXMenuItem', { description: 'Context menu is available' }, frame, label, ...children)
}

export function meetTile(name: string, speaks = false, ...children: AxNode[]): AxNode {
  return node('AXGroup', { classes: ['dkjMxf'] }, node('AXGroup', { classes: speaks ? ['kssMZb'] : [] }), text(name), ...children)
}

export function meetWindow(tiles: AxNode[], { url = MEET_URL, ...fields }: Partial<BrowserWindow> & { url?: string } = {}): BrowserWindow {
  const webAreas = [{ url, tree: node('AXWebArea', {}, ...tiles) }]
  // The fields come last, so webAreas given by a test replace the one built from url and tiles.
  return { subrole: 'AXStandardWindow', title: 'Meet - abc-defg-hij - Google Chrome', onScreen: true, webAreas, ...fields }
}

/** Changes what the stand-in of the accessibility module shows, which never finds half a file. */
export function playTrees(file: string, apps: PlayedApps): void {
  // Written under another name first, as the rename then swaps the finished file in.
  writeFileSync(`${file}.next`, JSON.stringify(apps))
  renameSync(`${file}.next`, file)
}
