/*
 * Checks what a planned session shows about itself, first for personal plans and then for a team
 * plan with training groups. Details go in as the service would send them, and the expectations
 * cover the target, description, label and status that come out. The team tests share one plan and
 * vary the user or the date, so that each difference comes from who is looking and when. Some
 * results are passed on to the pairing rule and the weekly totals, which depend on the same
 * fields.
 */
import { describe, expect, it } from 'vitest'
import type { TrainSetDetails } from '@/lib/api/records'
import { canPairWithPlan } from './entries'
import { weeklyEntryTotals } from './entry-weeks'
import {
  planEntryDescription,
  planEntryFromSchedule,
  planEntryFromTeamPlan,
  planEntryStatusText,
  planTargetText,
} from './plan-entries'
import { plan, runner, today } from '../test-records'

const leaf = (value: number, unit = 'KM') => ({ targetType: 'DISTANCE', targetValue: { value, unit } })

describe('a planned session', () => {
  // Repeats multiply the sum of their steps: 3 × (1 km + 400 m) = 4.2 km. Strength training shows
  // its time even if a step has a distance. One step without an amount leaves the whole target
  // empty, as a partial sum would be too low.
  it.each<[string, TrainSetDetails, string]>([
    ['with repeats', { trainTask: { repeatance: 3, children: [leaf(1), leaf(400, 'M')] } }, '4.2 公里'],
    ['with a load', { trainTask: { targetType: 'LOAD', targetValue: { value: 80 } } }, '负荷 80'],
    [
      'of strength training by time',
      {
        activityType: 'STRENGTH',
        trainTask: { children: [leaf(1), { targetValue: { duration: 'PT65M' } }] },
      },
      '1:05:00',
    ],
    ['with a step without an amount', { trainTask: { children: [leaf(1), { name: '放松' }] } }, ''],
    ['without a workout', {}, ''],
  ])('%s has the amount $2', (_, details, text) => {
    expect(planTargetText({ details })).toBe(text)
  })

  it('is described without repetition', () => {
    // The purpose is already part of the description, so it isn't added again.
    const details = { description: '有氧跑 10km', purpose: '有氧跑', paceRange: '5:30', slot: 'am' }
    expect(planEntryDescription(details)).toBe('有氧跑 10 公里 · 5:30/公里 · 上午')
  })

  it('is labelled by its category, its race or its kind of conditioning', () => {
    const labels = (details: TrainSetDetails) => {
      const { intensity, intensityLabel } = planEntryFromSchedule(plan(1, { details }), today)
      return [intensity, intensityLabel]
    }
    // Spaces around a category are ignored.
    expect(labels({ category: ' 无氧阈值 ' })).toEqual(['interval', '无氧阈值 / 间歇'])
    // A race goal changes the label but not the intensity, which still comes from the category.
    expect(labels({ category: '有氧', raceGoalId: 3 })).toEqual(['aerobic', '比赛'])
    // `planRaceDate` makes a session a race on the plan's own date, so that date is read from the
    // fixture. Strength training on that day stays unclassified.
    const { date } = plan(1)
    expect(labels({ planRaceDate: date })).toEqual(['unknown', '比赛'])
    expect(labels({ planRaceDate: date, activityType: 'STRENGTH' })).toEqual(['unknown', '未分类'])
    expect(labels({ activityType: 'OTHER', conditioningKind: 'CORE', category: '力量' })).toEqual([
      'unknown',
      '核心',
    ])
    expect(labels({})).toEqual(['unknown', '未分类'])
  })
})

describe('a team plan', () => {
  const pace = { intensityType: 'RUNNING_PACE', intensityValue: { mode: 'ABSOLUTE', from: 240, to: 250 } }
  // User 22 is both engaged and declined, and `runner` is assigned to group A. The plan and the
  // group name different slots, to show which one wins.
  const team = plan(9, {
    date: '2026-03-12',
    engagedUsers: [runner, 22],
    declinedUsers: [22],
    details: {
      name: '周四课',
      slot: 'PM',
      teamPlanGroups: {
        variants: [
          {
            id: 'a',
            name: 'A 组',
            details: {
              activityType: 'RUN',
              slot: 'AM',
              trainTask: {
                children: [
                  { ...leaf(2), name: '热身', intensityValue: { zone: 'Z7' } },
                  { name: '阈值强度', repeatance: 4, children: [{ ...leaf(1), ...pace }] },
                ],
              },
            },
          },
        ],
        assignments: { [runner]: 'a' },
      },
    },
  })

  it('shows the runner the session of their group', () => {
    // The plan's own PM slot beats the group's AM, while target and intensity come from the
    // group's workout: 2 km + 4 × 1 km = 6 km. The warm-up's Z7 doesn't set the intensity. The
    // count of 2 still includes the user who declined.
    expect(planEntryFromTeamPlan(team, today, runner)).toMatchObject({
      name: '周四课',
      trainingGroupName: 'A 组',
      description: '下午',
      targetLabel: '6 公里',
      intensity: 'threshold',
      participantCount: 2,
      canMatchTeamPlan: true,
      declined: false,
    })
    // Without a user there is no group to choose, so neither target nor intensity is known and the
    // plan can't be matched.
    expect(planEntryFromTeamPlan(team, today)).toMatchObject({
      targetLabel: '',
      intensity: 'unknown',
      canMatchTeamPlan: false,
    })
  })

  it('counts as declined only while it can still be joined', () => {
    const declined = planEntryFromTeamPlan(team, today, 22)
    expect(planEntryStatusText(declined)).toBe('已不参加')
    // The weekly totals skip a declined session, so it isn't counted as still to do.
    expect(weeklyEntryTotals([declined])).toMatchObject({ plannedRemaining: 0 })
    // Once the day is past, the same refusal no longer counts and the session reads as not done.
    expect(planEntryStatusText(planEntryFromTeamPlan({ ...team, date: '2026-03-10' }, today, 22))).toBe(
      '未完成',
    )
  })

  it('can be linked to activities of the days around it, but only by those who take part', () => {
    // The plan is on 03-12, so 03-10 is exactly at the limit of two days and 03-15 is a day beyond
    // it. An unreadable date counts as too far away.
    const mine = planEntryFromTeamPlan(team, today, runner)
    expect(['2026-03-10', '2026-03-15', 'soon'].map((date) => canPairWithPlan(mine, date))).toEqual([
      true,
      false,
      false,
    ])
    expect(canPairWithPlan(planEntryFromTeamPlan(team, today, 22), '2026-03-12')).toBe(false)
    // As a personal session, the same record can be paired whatever the date.
    expect(canPairWithPlan(planEntryFromSchedule(team, today), '2025-01-01')).toBe(true)
  })
})
