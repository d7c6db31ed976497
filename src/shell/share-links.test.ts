// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { createFirstClipboardAccessCheck, createNewLinkDetector, extractShareLink } from './share-links'

const site = 'https://strivon.example'

// The full-width comma and bracket end a match, so they don't stick to the link. A token may have
// 128 characters, so 129 fail, and the 16,384 spaces push the last link just past the scanned
// part.
test.each([
  ['看看这次训练 https://strivon.example/s/Ab_9-x，跑得不错', '/s/Ab_9-x'],
  ['（https://strivon.example/ai/share/tok3n）', '/ai/share/tok3n'],
  ['https://strivon.example/s/thought/12', '/s/thought/12'],
  ['https://strivon.example/app/join?code=ABCD-2345', '/app/join?code=ABCD-2345'],
  ['https://strivon.example/app/t/12/signup/7/', '/app/t/12/signup/7/'],
  ['https://strivon.example/app/t/012/signup/7', null],
  ['https://strivon.example/app/join', null],
  [`https://strivon.example/s/${'a'.repeat(129)}`, null],
  ['https://somebody@strivon.example/s/abc', null],
  ['https://strivon.example.evil.net/s/abc', null],
  [`${' '.repeat(16_384)}https://strivon.example/s/abc`, null],
])('the share link in the text “%s” is %s', (text, path) => {
  expect(extractShareLink(text, site)).toBe(path && site + path)
})

test('a copied link is offered once, and again only if something else was copied in between', () => {
  const findNew = createNewLinkDetector()
  const link = `${site}/s/abc`
  // The third text holds no link, which resets the remembered one to null, so the fourth counts as
  // new.
  expect([link, link, '别的', link].map((text) => findNew(text, site))).toEqual([link, null, null, link])
})

test('a clipboard that can’t be read is reported only at the first attempt of each runner, even after a reload', () => {
  const isFirst = createFirstClipboardAccessCheck()
  // Runner 8 can use the clipboard, so there is nothing to report, and 0 is no valid id.
  expect([isFirst(7, false), isFirst(7, false), isFirst(8, true), isFirst(0, false)]).toEqual([
    true,
    false,
    false,
    false,
  ])
  // A new check starts with an empty set, as after a reload; the stored mark of runner 7 makes it
  // false.
  expect(createFirstClipboardAccessCheck()(7, false)).toBe(false)
})
