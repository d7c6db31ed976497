/*
 * Checks the texts and order of a plan's history, and which days have to be restored as a group.
 */
import { expect, test } from 'vitest'
import { daysToRestoreTogether, planHistory } from './history'

// The input is oldest first, so the order really is tested. The change without days must vanish, a
// missing `before` reads as 休息, and times appear eight hours ahead of UTC: 22:40 becomes 06:40 on
// the next day.
test('the history shows each changed day before and after, the newest change first', () => {
  const run = (distanceKm: number) => ({ sessions: [{ activityType: 'RUN', zone: 'Z2', distanceKm }] })
  const history = planHistory([
    {
      source: 'ADAPTIVE',
      at: '2026-12-15T13:05:00Z',
      days: [{ date: '2026-12-16', before: run(12), after: { sessions: [] } }],
    },
    {
      source: 'CHAT',
      at: '2026-12-21T22:40:00Z',
      reason: ' 腿还沉 ',
      days: [{ date: '2026-12-26T00:00:00', after: run(8) }],
    },
    { source: 'SELF', at: '2026-12-23T22:40:00Z', days: [] },
  ])
  expect(history).toEqual([
    {
      source: '对话里改的',
      time: '12月22日 06:40',
      reason: '腿还沉',
      days: [{ date: '2026-12-26', before: '休息', after: '有氧基础 8 公里' }],
    },
    {
      source: '状态微调',
      time: '12月15日 21:05',
      reason: '',
      days: [{ date: '2026-12-16', before: '有氧基础 12 公里', after: '休息' }],
    },
  ])
})

test('if a session was moved twice, all days that it was on are restored together, and no others', () => {
  const [long, easy] = [{ distanceKm: 30 }, { distanceKm: 8 }]
  const day = (date: string, before: object[], after: object[]) => ({
    date,
    before: { sessions: before },
    after: { sessions: after },
  })
  // The long run goes from the 27th to the 26th, then to the 25th, where it is replaced by another
  // session.
  const changes = [
    { days: [day('2026-12-27', [long], []), day('2026-12-26', [easy], [easy, long])] },
    { days: [day('2026-12-26', [easy, long], [easy]), day('2026-12-25', [], [long])] },
    { days: [day('2026-12-25', [long], [{ distanceKm: 20 }]), day('2026-12-24', [easy], [])] },
  ]
  // Starting at the 25th, the second change leads to the 26th and the first one to the 27th; the
  // requested day comes last.
  expect(daysToRestoreTogether('2026-12-25', changes)).toEqual(['2026-12-27', '2026-12-26', '2026-12-25'])
  expect(daysToRestoreTogether('2026-12-24', changes)).toEqual(['2026-12-24'])
})
