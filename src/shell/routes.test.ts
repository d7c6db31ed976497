import { expect, test } from 'vitest'
import { hashToView, viewToHash } from './routes'

test.each([
  ['#/', { view: 'home', activityId: null }],
  ['#//', { view: 'home', activityId: null }],
  ['#/records/', { view: 'training', activityId: null }],
  ['#/records/activity/12/', { view: 'training', activityId: 12 }],
  ['#/home/activity/0012', { view: 'home', activityId: 12 }],
  ['#/activity/12', null],
  ['#/Home', null],
  ['#/home/activity/0', null],
  ['#/home/activity/1234567890123456', null],
  ['#/records//activity/1', null],
  ['#/unknown', null],
  ['#', null],
  [undefined, null],
])('%s is read as %o', (hash, route) => {
  expect(hashToView(hash)).toEqual(route)
})

test('an address leads back to where it was taken', () => {
  const place = { view: 'training', activityId: 12 } as const
  expect(hashToView(viewToHash(place))).toEqual(place)
})
