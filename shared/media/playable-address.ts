/** The address under which a player reaches a playback's `url`: the browser knows no scheme of the app's own. */
export function playableAddress(url: string): string {
  return url.replace(/^meeting-media:\/\//, 'https://meeting-media.app.internal/')
}
