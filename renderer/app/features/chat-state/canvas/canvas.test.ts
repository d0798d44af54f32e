/*
 * Checks three parts of the canvas: the store's rule for browsing, the paths and addresses of
 * output files, and the search for external scripts in HTML. The last two are tables of edge cases
 * that go through pure functions, so a new case needs only a row.
 */
import { expect, it } from 'vitest'
import { useChatCanvasStore } from './chat-canvas-store.ts'
import { classify, isExternalSrc, parseUrl, SCRIPT_ELEMENT, srcLikeAttributeValues } from './external-scripts.ts'
import { buildFsReadUrl, fileExtension, isTextRenderExtension } from './output-files.ts'

it('browses only in the browser of files, where a new folder closes the file', () => {
  const canvas = useChatCanvasStore.getState()
  canvas.openInlineCanvas({ instanceId: 'i', chatId: 'c', title: 'Offer', content: '' })
  const inline = useChatCanvasStore.getState()
  canvas.setCurrentPath('/a')
  // Compares identity: browsing an inline document must not even produce a new state, which would
  // notify subscribers.
  expect(useChatCanvasStore.getState()).toBe(inline)
  canvas.openArtifactsCanvas({ instanceId: 'i', chatId: 'c', initialSelectedFilePath: '/a.txt' })
  canvas.setCurrentPath('/a')
  expect(useChatCanvasStore.getState().mode).toEqual({ kind: 'artifacts', currentPath: '/a', selectedFilePath: null })
})

// The extension comes from the last segment alone and in lower case, so the dot in "/a.md/readme"
// does not count. Dockerfile is text although it has no extension.
it.each([
  ['/a/report.CSV', 'csv', true],
  ['/a.md/readme', '', false],
  ['/.gitignore', 'gitignore', true],
  ['/notes.', '', false],
  ['/x/Dockerfile', '', true],
  ['/x/report.pdf', 'pdf', false]
])('knows what kind of file %s is', (path, extension, isText) => {
  expect([fileExtension(path), isTextRenderExtension(path)]).toEqual([extension, isText])
})

it("reads no file outside the chat's folder", () => {
  expect(buildFsReadUrl('c1', '/my folder/a#b.txt')).toBe('/api/desktop-bff/api/v2/fs/output/c1/my%20folder/a%23b.txt')
  // The percent sign is escaped itself, so one decoding gives back the literal name and not "..".
  // The backslash is escaped too, which keeps "..\x" a single segment.
  expect(buildFsReadUrl('c1', '%2e%2e/..\\x')).toMatch(/c1\/%252e%252e\/\.\.%5Cx$/)
  for (const path of ['/../c2/a', 'a/./b', '..']) expect(() => buildFsReadUrl('c1', path)).toThrow('Failed to load file')
  expect(() => buildFsReadUrl('..', 'a')).toThrow('Failed to load file')
})

// The rows cover upper case, missing quotes, a ">" inside a quoted value, a slash in place of a
// space, and look-alikes. In the last row nothing counts: a relative address, an empty one, a tag
// within script text and an element merely beginning with "script".
it.each([
  ['<SCRIPT SRC=//host/lib></SCRIPT>', ['unsupported']],
  ['<script title="a>b" data-src="//x" src = \'https://cdn.tailwindcss.com\'/>', ['tailwind-precompiled']],
  ['<script/xlink:href="//h/npm/chart.js"><script src="//h/Chart.js@^4.4/dist/x.js">', ['chart-runtime', 'chart-runtime']],
  ['<script src="//h/chart.js@3/x"></script ><script src="//h/mychart.js"></script>', ['unsupported', 'unsupported']],
  ['<script src="./x"></script><script src="">let a = "<script src=//h>"</script><scripts src="//h">', []]
])('finds the scripts from outside in %s', (html, dispositions) => {
  const addresses = [...html.matchAll(SCRIPT_ELEMENT)].flatMap(([, attributes]) => srcLikeAttributeValues(attributes!))
  expect(addresses.filter(isExternalSrc).map((address) => classify(parseUrl(address)!))).toEqual(dispositions)
})
