import { expect, test } from 'vitest'
import { hashToView, viewToHash } from './routes'

test.each([
  ['#/', { view: 'home', activityId: null }],
  ['#//', { view: 'home', activityId: null }],
  ['#/groups/', { view: 'groups', activityId: null }],
  ['#/schedule/new', { view: 'plan-create-form', activityId: null }],
  ['#/records/activity/12/', { view: 'plan', activityId: 12 }],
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

test('a view without an address stands under home', () => {
  expect(viewToHash({ view: 'activity-details', activityId: 7 })).toBe('#/home/activity/7')
  expect(viewToHash({ view: 'plan-create-form' })).toBe('#/schedule/new')
})
