/*
 * Runs a table of bundle ids through the lookups, each row naming an id, the app it should resolve
 * to and that app's kind.
 */
import { expect, it } from 'vitest'
import { isBrowserBundleId, isHelperBundleId, isMeetingBundleId, normalizeBundleId } from './macos-meeting-apps.ts'

it.each([
  ['us.zoom.xos', 'us.zoom.xos', 'meeting'],
  ['us.zoom.ZoomHybridConf', 'us.zoom.xos', 'meeting'],
  ['com.google.Chrome.helper', 'com.google.Chrome', 'browser'],
  ['com.google.Chrome.helper.Renderer', 'com.google.Chrome', 'browser'],
  ['com.google.Chrome.Helper', 'com.google.Chrome.Helper', 'other'],
  ['company.thebrowser.browser.helper', 'company.thebrowser.Browser', 'browser'],
  ['com.apple.WebKit.GPU', 'com.apple.Safari', 'browser'],
  ['com.acme.dictation', 'com.acme.dictation', 'other']
])('takes %s for %s', (bundleId, app, kind) => {
  expect(normalizeBundleId(bundleId)).toBe(app)
  // An id is a helper's exactly when normalizing changes it, so "com.google.Chrome.Helper" is
  // none: the ending is matched in lower case only.
  expect(isHelperBundleId(bundleId)).toBe(app !== bundleId)
  expect(isMeetingBundleId(bundleId)).toBe(kind !== 'other')
  expect(isBrowserBundleId(bundleId)).toBe(kind === 'browser')
})
