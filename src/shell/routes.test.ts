/*
 * Checks how an address is read into a view and the page over it, and that a page's address, once
 * written, reads back as the same page. The table mixes accepted spellings with addresses that
 * must give null.
 */
import { expect, test } from 'vitest'
import { hashToScreen, screenToHash } from './routes'

const run = (id: number) => ({ page: 'activity', id })
const records = { view: 'training', inner: null, request: { focus: 'training' } }

// Ids pass through `Number`, so `0012` gives 12, while 0 is refused. `100%` is null because
// `decodeURIComponent` throws on a lone percent sign, and `constructor` because `also` is searched
// by own keys alone.
test.each([
  ['#/', { view: 'home', over: null }],
  ['#//', { view: 'home', over: null }],
  ['#/records/', { ...records, over: null }],
  ['#/calendar', { view: 'training', inner: 'calendar', request: { focus: 'calendar' }, over: null }],
  ['#/groups', { view: 'groups', inner: null, request: { focus: 'today' }, over: null }],
  [
    '#/groups/501/members/activity/12',
    { view: 'groups', inner: '501/members', request: { focus: '501/members' }, over: run(12) },
  ],
  ['#/groups/0/members', null],
  ['#/schedule', { view: 'training', request: { focus: 'plan' }, over: null }],
  [
    '#/schedule/new',
    { view: 'training', inner: 'plan', request: { focus: 'plan' }, over: { page: 'planRequest' } },
  ],
  ['#/records/activity/12/', { ...records, over: run(12) }],
  ['#/home/activity/0012', { view: 'home', over: run(12) }],
  ['#/home/activity/12/team/501', { view: 'home', over: { ...run(12), teamId: 501 } }],
  ['#/home/activity/12/team', null],
  ['#/records/planRequest', { ...records, over: { page: 'planRequest' } }],
  ['#/records/planRequest/12', null],
  ['#/home/book/%E5%85%88%E8%B7%91%E6%85%A2', { view: 'home', over: { page: 'book', title: '先跑慢' } }],
  ['#/home/book/100%', null],
  ['#/home/book', null],
  ['#/activity/12', null],
  ['#/Home', null],
  ['#/home/activity/0', null],
  ['#/home/activity/1234567890123456', null],
  ['#/records//activity/1', null],
  ['#/unknown', null],
  ['#/constructor', null],
  ['#', null],
  [undefined, null],
])('the address %s is read as %o', (hash, place) => {
  // `toEqual` ignores undefined keys but not null ones: `inner: null` clears the view's entry in
  // `innerPages`, a missing `inner` leaves it.
  expect(hashToScreen(hash)).toEqual(place)
})

test('the address of a page leads back to that page', () => {
  // The title's slash and percent sign must be encoded, or the slash would split the address. The
  // book without a title goes through `book/upload/7`.
  for (const over of [
    { page: 'activity', id: 12 },
    { page: 'activity', id: 12, teamId: 501 },
    { page: 'book', title: '5/10 公里？100%' },
    { page: 'book', id: 7 },
  ] as const)
    expect(hashToScreen(screenToHash({ view: 'training', over }))).toMatchObject({ view: 'training', over })
})
