/*
 * Checks how a team plan with groups becomes the session of one member or one plan for each group.
 * All cases start from one shared plan, which they copy rather than change. They cover which
 * fields come from the team and which from the group, and what happens without a valid group.
 */
import { describe, expect, it } from 'vitest'
import type { TrainSet } from '@/lib/api/records'
import { expandPlanVariants, isGroupChoicePending, resolveMemberVariant } from './team-plans'

/** A field that the client doesn't know but must keep */
const theirs = { serviceField: 'kept' }

/**
 * The blank name lets a group's name stand in, A's slot contradicts the team's, and member 22 is
 * assigned to a group that doesn't exist.
 */
const plan: TrainSet = {
  id: 7,
  date: '2026-03-10',
  ...theirs,
  details: {
    name: ' ',
    description: '全队一起热身',
    slot: 'PM',
    scheduledTime: '18:30',
    location: '东单体育场',
    teamPlanGroups: {
      variants: [
        { id: 'a', name: 'A 组', details: { description: '6 组', slot: 'AM', ...theirs } },
        { id: 'b', name: 'B 组', details: { name: '短间歇', trainTask: { name: '主课' } } },
      ],
      assignments: { 21: 'a', 22: 'gone' },
    },
  },
}

describe('a team plan with groups', () => {
  it('is, for a member, the session of their group at the time and place of the team', () => {
    const resolved = resolveMemberVariant(plan, 21)
    expect(resolved).toMatchObject({ id: 7, date: '2026-03-10', serviceField: 'kept' })
    // The team's PM replaces the group's AM, while the group's own description is kept over the
    // team's.
    expect(resolved.details).toMatchObject({
      name: 'A 组',
      description: '6 组',
      ...theirs,
      slot: 'PM',
      scheduledTime: '18:30',
      location: '东单体育场',
      trainingGroupName: 'A 组',
      teamPlanGroups: plan.details!.teamPlanGroups,
    })
  })

  it('stays as it is for members without a group, who still have to choose one', () => {
    for (const member of [22, 23, null]) {
      expect(isGroupChoicePending(plan, member)).toBe(true)
      // toBe asks for the same object: without a group nothing is copied.
      expect(resolveMemberVariant(plan, member)).toBe(plan)
    }
    expect(isGroupChoicePending(plan, 21)).toBe(false)
    // A plan without groups leaves nothing to choose.
    expect(isGroupChoicePending({ id: 8, date: '2026-03-10', details: {} }, 21)).toBe(false)
  })

  it('expands into one plan for each group, none of which expands again', () => {
    // A real team name, unlike the blank one above, names the sessions of both groups. B has no
    // description and takes the team's.
    const expanded = expandPlanVariants({ ...plan, details: { ...plan.details, name: '周二课' } })
    expect(
      expanded.map(({ details }) => [details?.name, details?.trainingGroupName, details?.description]),
    ).toEqual([
      ['周二课', 'A 组', '6 组'],
      ['周二课', 'B 组', '全队一起热身'],
    ])
    // Expanded plans have no groups left, so each comes back as the only item of its list.
    expect(expanded.flatMap(expandPlanVariants)).toEqual(expanded)
  })
})
