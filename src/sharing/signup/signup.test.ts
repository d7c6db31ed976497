/*
 * Checks a sign-up from the session to the poster. The first test builds drafts from sessions; the
 * others feed titles, cards and steps to the functions of the poster's model. The current time or
 * day is passed in wherever a result depends on it, so the tests don't change with the calendar.
 */
import { expect, test } from 'vitest'
import type { TrainSet, TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { signupDraftOf } from './draft'
import {
  buildSignupPosterModel,
  dateInTitle,
  posterPlanOf,
  posterStyleFor,
  signupPosterFileName,
} from './model'

const run = (name: string, km: number): TrainTaskNode => ({
  name,
  targetType: 'DISTANCE',
  targetValue: { targetType: 'DISTANCE', value: km },
})
const plan = (details: TrainSetDetails, date = '2026-03-07'): TrainSet => ({
  id: 12,
  teamId: 501,
  date,
  details,
})
/**
 * The evening before the session, so that a start at 07:30 the next morning is still ahead and
 * stays in the draft.
 */
const now = Date.parse('2026-03-06T20:00:00+08:00')

test('the sign-up for a team’s session has its day, its steps and its pace groups', () => {
  // The outer group has the name of the session and runs once, so it counts as a frame and its two
  // children become the steps.
  const trainTask = { name: '长距离', children: [run('热身', 2), run('', 16)] }
  const details = { activityType: 'RUN', name: '长距离', slot: 'AM', location: ' 南门 ', trainTask }
  // toEqual also proves what is absent: with only a half of the day there is no startAt, and
  // without named groups no paceGroups.
  expect(signupDraftOf(plan(details), now)).toEqual({
    title: '3月7日 周六 上午 长距离',
    teamTrainSetId: 12,
    activity: '跑步',
    format: '线下集合 · 全队一起',
    steps: [
      { label: '热身', text: '2 公里' },
      { label: null, text: '16 公里' },
    ],
    total: '18 公里',
    placeName: '南门',
  })

  // Minutes and metres can't be added up.
  const minutes = (name: string) => ({
    name,
    targetType: 'TIME',
    targetValue: { targetType: 'TIME', duration: 'PT10M' },
  })
  const reps = { name: '主训练', repeatance: 8, children: [run('训练', 0.4)] }
  // Here the frame is recognised by the name 间歇训练, as the session itself is called 8×400m.
  const intervals = { name: '间歇训练', children: [minutes('热身'), reps, minutes('放松')] }
  const draft = signupDraftOf(plan({ ...details, name: '8×400m', trainTask: intervals }), now)
  expect(draft.steps!.map(({ text }) => text)).toEqual(['10 分钟', '8 × 400 米', '10 分钟'])
  expect(draft).not.toHaveProperty('total')

  // The groups run 1 and 2 km at 4:00 and 4:10. As their tasks differ, the draft below has neither
  // steps nor a total.
  const variants = ['A组', 'B组'].map((name, index) => ({
    id: name,
    name,
    details: { activityType: 'RUN', paceRange: `4:${index}0`, trainTask: run('', index + 1) },
  }))
  // The slot is still AM, but the exact time takes its place in the title.
  const grouped = { ...details, scheduledTime: '07:30', teamPlanGroups: { variants, assignments: {} } }
  expect(signupDraftOf(plan(grouped), now)).toEqual({
    title: '3月7日 周六 07:30 长距离',
    teamTrainSetId: 12,
    activity: '跑步',
    format: '线下集合 · 按配速分 2 组',
    startAt: '2026-03-07T07:30:00+08:00',
    placeName: '南门',
    paceGroups: [
      { name: 'A组', pace: '4:00' },
      { name: 'B组', pace: '4:10' },
    ],
  })
})

test.each([
  ['1月2日 周六 晨跑', { day: '2027-01-02', part: '', rest: '晨跑' }],
  ['1月2日 周六 7:30 晨跑', { day: '2027-01-02', part: '7:30', rest: '晨跑' }],
  ['3月7日 周六 拉练', null],
  ['2月31日 周六 拉练', null],
  ['1月2日周六晨跑', null],
])('the day at the start of the title “%s”, and what follows it: %o', (title, expected) => {
  // Seen from 19 December 2026, 2 January is a Saturday 14 days ahead, in 2027. 7 March was a
  // Saturday in 2026, but 287 days ago, and in 2027 it is a Sunday. 31 February doesn't exist, and
  // in the last title no space follows the weekday.
  expect(dateInTitle(title, '2026-12-19')).toEqual(expected)
})

test('a poster shows the day of the start, or else the day in the title; without a day, it can’t have the calendar style', () => {
  const sender = { team: '江湾跑团', link: '', joinable: true }
  const dated = buildSignupPosterModel({ title: '1月2日 周六 上午 晨跑' }, sender, '2026-12-19')
  expect(dated).toMatchObject({ title: '晨跑', date: { short: '1.02', weekday: '周六 上午', time: '' } })
  // Title and start disagree on purpose: the 3rd has to win over the 2nd.
  const started = { title: '1月2日 周六 晨跑', startAt: '2027-01-03T07:05:00+08:00' }
  expect(buildSignupPosterModel(started, sender, '2026-12-19').date).toMatchObject({ day: 3, time: '07:05' })

  const dateless = buildSignupPosterModel({ title: '雨天/室内: 力量' }, sender)
  expect(posterStyleFor('calendar', dateless)).toBe('cover')
  // Slash, colon and the space after it can't stay as they are; each run of such characters
  // becomes one space.
  expect(signupPosterFileName(dateless)).toBe('雨天 室内 力量.png')
})

test.each([
  [['热身 2km', '6×800米', '放松 1km'], { before: ['热身 2km'], main: ['6×800米'], after: ['放松 1km'] }],
  [['慢跑', '拉伸'], { before: [], main: ['慢跑', '拉伸'], after: [] }],
  [['一', '二', '三', '主课|四', '五'], { before: ['一', '二', '三'], main: ['四'], after: ['还有 1 段'] }],
])('of the steps %o a poster shows %o', (texts, expected) => {
  // “主课|四” stands for a label and a text; without the bar, the label is empty and a text like
  // 6×800米 marks the main part.
  const steps = texts.map((text) => {
    const [label, rest] = text.split('|')
    return rest ? { label: label!, text: rest } : { label: '', text }
  })
  // In the last row, three steps before the main one use up the room for other steps, so the fifth
  // is only counted: 5 − 4 = 1. Two steps without a main one are both shown as main.
  expect(posterPlanOf({ steps, total: '' })).toEqual({ ...expected, total: '' })
})
