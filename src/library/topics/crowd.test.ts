// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import {
  crowdConfirmedLines,
  crowdTermKey,
  isCrowdDismissed,
  isCrowdPhrase,
  rememberCrowdDismissed,
  toggleCrowdPick,
} from './crowd'

// Spaces don't count, so “5 公里” has three characters. The full-width colon is allowed, unlike the
// ASCII one in addresses. Twenty characters are the most.
test.each([
  ['5 公里', true],
  ['跑', false],
  ['节奏：跑', true],
  ['a@b.cn', false],
  ['10/20', false],
  ['长'.repeat(20), true],
  ['长'.repeat(21), false],
])('the library may ask readers what “%s” means: %s', (text, mayAsk) => {
  expect(isCrowdPhrase(text)).toBe(mayAsk)
})

test('readers aren’t asked again about a word that they dismissed, whatever its spaces and capitals, until they have dismissed 400 others', () => {
  // Broken JSON has to be read as an empty list, which the next call then replaces.
  localStorage.setItem('klvr.libraryCrowd.dismissed.v1', '{broken')
  rememberCrowdDismissed(crowdTermKey('LSD 长跑'))
  expect(isCrowdDismissed(crowdTermKey(' lsd长跑'))).toBe(true)
  // These make 401 keys with the first one. Only the last 400 are kept, so the oldest is dropped
  // and 词0 becomes the oldest.
  for (let count = 0; count < 400; count++) rememberCrowdDismissed(crowdTermKey(`词${count}`))
  expect(isCrowdDismissed(crowdTermKey('LSD长跑'))).toBe(false)
  expect(isCrowdDismissed(crowdTermKey('词0'))).toBe(true)
})

test('a chapter shows the two topics with the most confirmations, and a reader can pick at most two', () => {
  const confirmed = [
    { name: '长跑', users: 3 },
    { name: '配速', users: 0 },
    { name: '补给', users: 5 },
    { name: '减量', users: 5 },
  ]
  // 补给 and 减量 are tied at 5 and keep their order; 长跑 with 3 is cut off as the third line.
  expect(crowdConfirmedLines(confirmed)).toEqual(['「补给」· 由 5 位书友确认', '「减量」· 由 5 位书友确认'])
  expect(toggleCrowdPick(['a', 'b'], 'c')).toEqual(['a', 'b'])
  expect(toggleCrowdPick(['a', 'b'], 'a')).toEqual(['b'])
})
