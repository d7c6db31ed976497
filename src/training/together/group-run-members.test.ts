/*
 * Mounts the member list for one day and compares the rows of two members, one of whom ran a day
 * later. The rows must come in the order of the `members` prop, since the test takes them by
 * position.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import type { GroupRunMember } from './group-runs'
import GroupRunMembers from './GroupRunMembers.vue'

test('a member who ran on another day is shown with that day', () => {
  const ran = (userId: number, day: string) =>
    ({
      userId,
      activities: [{ trainResult: { id: userId, userId, date: `${day}T07:00:00+08:00` } }],
      distanceKm: 8,
      movingSeconds: null,
      paceSecondsPerKm: null,
    }) as unknown as GroupRunMember
  const list = mount(GroupRunMembers, {
    props: { members: [ran(1, '2026-12-22'), ran(2, '2026-12-23')], profiles: [], day: '2026-12-22' },
  })
  const [same, other] = list.findAll('li').map((row) => row.text())
  // The month stands for the whole date here: a run on the list's own day shows none.
  expect(same).not.toContain('12月')
  expect(other).toContain('12月23日 · 8.00 公里')
})
