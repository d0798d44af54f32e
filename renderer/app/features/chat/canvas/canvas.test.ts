/*
 * Pins down the edge cases of the canvas helpers: store modes, file paths and addresses, scripts
 * and colour tokens of pages, format detection and CSV parsing. Most cases are pure calls with
 * literal results; the first one works on the shared canvas store and reads it afresh after each
 * change, since a state taken earlier does not update.
 */
import { expect, it } from 'vitest'
import { useChatCanvasStore } from '../../chat-state/canvas/chat-canvas-store.ts'
import { extractHtmlContent, resolveCanvasFormat } from './canvas-format.ts'
import { buildFsReadUrl, fileExtension, isTextRenderExtension, parentPath } from './files/output-files.ts'
import { rewriteArtifactExternalScripts } from './page/external-scripts.ts'
import { prepareCanvasArtifactHtml } from './page/prepare-page.ts'
import { parseCsv } from './parse-csv.ts'

it('browses only in the browser of files, where a new folder closes the file', () => {
  const canvas = useChatCanvasStore.getState()
  canvas.openInlineCanvas({ instanceId: 'i', chatId: 'c', title: 'Offer', content: '' })
  const inline = useChatCanvasStore.getState()
  canvas.setCurrentPath('/a')
  // toBe compares identity: with an inline canvas open, setCurrentPath must leave the very same
  // state object in place.
  expect(useChatCanvasStore.getState()).toBe(inline)
  canvas.openArtifactsCanvas({ instanceId: 'i', chatId: 'c', initialSelectedFilePath: '/a.txt' })
  canvas.setCurrentPath('/a')
  expect(useChatCanvasStore.getState().mode).toEqual({ kind: 'artifacts', currentPath: '/a', selectedFilePath: null })
})

// The extension comes from the last segment alone, so the dot in the folder a.md does not count,
// and a closing dot gives an empty one. Dockerfile has no extension and passes by its name.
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
  // A percent sign is encoded again, so %2e%2e cannot turn into dots on decoding. The segment with
  // the backslash is not equal to two dots and is encoded as a plain name.
  expect(buildFsReadUrl('c1', '%2e%2e/..\\x')).toMatch(/c1\/%252e%252e\/\.\.%5Cx$/)
  for (const path of ['/../c2/a', 'a/./b', '..']) expect(() => buildFsReadUrl('c1', path)).toThrow('Failed to load file')
  // The chat's id is checked like the segments of the path.
  expect(() => buildFsReadUrl('..', 'a')).toThrow('Failed to load file')
})

// In the second row a quoted > does not end the tag, and data-src is no address. The third has no
// end tags, and a missing version counts as major 4, as ^4.4 does. In the fourth, major 3 and a
// name that merely ends in chart.js are refused. In the last, the tag inside the string belongs to
// the script around it.
it.each([
  ['<SCRIPT SRC=//host/lib></SCRIPT>', ['unsupported']],
  ['<script title="a>b" data-src="//x" src = \'https://cdn.tailwindcss.com\'/>', ['tailwind-precompiled']],
  ['<script/xlink:href="//h/npm/chart.js"><script src="//h/Chart.js@^4.4/dist/x.js">', ['chart-runtime', 'chart-runtime']],
  ['<script src="//h/chart.js@3/x"></script ><script src="//h/mychart.js"></script>', ['unsupported', 'unsupported']],
  ['<script src="./x"></script><script src="">let a = "<script src=//h>"</script><scripts src="//h">', []]
])('finds the scripts from outside in %s', (html, dispositions) => {
  expect(rewriteArtifactExternalScripts(html).removed.map(({ disposition }) => disposition)).toEqual(dispositions)
})

it('takes out a script whose address is disguised, and names its host once', async () => {
  const page = await prepareCanvasArtifactHtml(
    '<header>$&</header><script src=" ht&#9;tps&colon;//a.test/x"></script><script src=//a.test/y>'
  )
  // The $& must come through literally, which a plain string replacement would expand.
  expect(page).toMatch(/^<div data-kiroa-blocked-runtime.*host \(a\.test\), so.*<header>\$&<\/header>$/)
})

it("rewrites an older page's tokens, but not those that it defines itself", async () => {
  // A token that is not among the known ones leaves the page unchanged, without an added head.
  const plain = '<p style="color: hsl(var(--mine))">'
  expect(await prepareCanvasArtifactHtml(plain)).toBe(plain)
  const page = await prepareCanvasArtifactHtml(
    '<style>a{--ring: 1 2% 3%;b:hsl(var(--primary) / 0.5) HSL( var(--card) ) hsl(var(--ring))}</style>'
  )
  // An alpha of 0.5 becomes 50%, and --ring keeps its hsl() because the page defines it.
  expect(page).toContain('b:color-mix(in srgb, var(--primary) 50%, transparent) var(--card) hsl(var(--ring))}')
  expect(page).toMatch(/^<html><head><script>/)
})

it('tells a page from a text', () => {
  expect(extractHtmlContent('Here:\n```html\r\n<p>a</p>\r\n```\nDone')).toEqual({ isHtml: true, html: '<p>a</p>' })
  const formats = ['<div><section><nav>', '<div><div><div>', '<header>'].map((text) => resolveCanvasFormat(null, text))
  expect(formats).toEqual(['HTML', 'MARKDOWN', 'MARKDOWN'])
})

it('reads tables', () => {
  // The limit of 9 is not reached. A quote may open in mid-cell, a doubled one stands for itself,
  // a carriage return within quotes stays, and the last line break adds no row.
  expect(parseCsv('a,"b,c",d\r\n\nx"y,z"w,"""q""\r"\n', 9)).toEqual([['a', 'b,c', 'd'], [''], ['xy,zw', '"q"\r']])
  // With a tab as separator the comma is ordinary text, and the limit of 2 drops the third line.
  expect(parseCsv('a,b\tc\n1\n2', 2, '\t')).toEqual([['a,b', 'c'], ['1']])
  expect(parseCsv('', 9)).toEqual([])
})

it('goes up no further than the top', () => {
  expect(['/x/y', '/x/y/', '/x', '/', ''].map(parentPath)).toEqual(['/x', '/x', '/', '/', '/'])
})
