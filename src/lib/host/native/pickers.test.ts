/*
 * Checks the picker helpers without a phone: how failures turn into messages, how picked content
 * turns into a `File`, and which `accept` value each browser gets. Content is given as base64,
 * which needs no plug-in, and browsers are imitated by a stubbed `navigator`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { pickerErrorText, toPickedFile } from '.'
import { acceptedTypes } from './pickers'

afterEach(() => vi.unstubAllGlobals())

test.each([
  ['pickFiles canceled.', ''],
  ['The user aborted a request', ''],
  ['User denied PERMISSION to photos', '无文件访问权限，请授权后重试'],
  ['failed-to-read-picked-file:404', '文件读取失败，请重选'],
  ['Activity not found', '无法打开图片选择器，请重试'],
])('the file picker’s failure "%s" is reported as "%s"', (failure, text) => {
  // A failure can be an `Error` or a bare string. Both are matched by their lower-cased text, so
  // `PERMISSION` counts too.
  for (const error of [new Error(failure), failure]) {
    expect(pickerErrorText(error, '无法打开图片选择器，请重试')).toBe(text)
  }
})

test('a picked file keeps its name, its date and its content', async () => {
  const picked = { name: '晨跑.fit', mimeType: 'application/octet-stream', modifiedAt: 1_700_000_000_000 }
  const file = await toPickedFile({ ...picked, data: 'data:application/octet-stream;base64,AP+A' })
  expect([file.name, file.lastModified]).toEqual([picked.name, picked.modifiedAt])
  // `AP+A` decodes to 0, 255, 128. Bytes above 127 would change if the decoded string were stored
  // as UTF-8 text.
  expect([...new Uint8Array(await file.arrayBuffer())]).toEqual([0, 255, 128])
  await expect(toPickedFile(picked)).rejects.toThrow('picked-file-missing-data')
})

const MACINTOSH = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) Version/17.5 Safari/605.1.15'

test.each([
  [
    'an iPhone',
    'Mozilla/5.0 (iPhone; CPU iPhone OS 17_5 like Mac OS X)',
    5,
    '.fit,.gpx,application/octet-stream',
  ],
  ['an iPad, which calls itself a Mac', MACINTOSH, 5, '.fit,.gpx,application/octet-stream'],
  ['a Mac', MACINTOSH, 0, '.fit,.gpx'],
  ['an Android browser', 'Mozilla/5.0 (Linux; Android 14; K) Chrome/131.0.0.0 Mobile', 5, '.fit,.gpx'],
  ['an Android web view', 'Mozilla/5.0 (Linux; Android 14; K; wv) Chrome/131.0.0.0 Mobile', 5, undefined],
])('on %s, a runner can choose FIT and GPX files', (_, userAgent, maxTouchPoints, accepted) => {
  // Only the touch points, 5 against 0, tell the iPad from the Mac.
  vi.stubGlobal('navigator', { userAgent, maxTouchPoints })
  expect(acceptedTypes('.fit,.gpx')).toBe(accepted)
})
