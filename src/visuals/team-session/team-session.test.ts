/*
 * Reads one sample team and checks the plotted lines, the comparison text and the ranks, then
 * mounts the component to see where a teammate's name appears.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { comparisonReading, readTeamSession, sessionPlot } from './team-session'
import TeamSessionVisual from './TeamSessionVisual.vue'

const data = {
  people: [
    { name: '我', self: true, pace: [240, null, 236], hr: [], recovery: [34, 36] },
    { name: '高明', pace: [250, 252, 254], hr: [170], recovery: [] },
  ],
  ranks: [1, 3, 4, 6, 7, 9].map((rank) => ({ label: `第 ${rank}`, rank })),
  total: 9,
}
const { people, ranks } = readTeamSession(data)

test('a missing rep is a gap in the line, and doesn’t count in the mean', () => {
  const { lines, scale, names } = sessionPlot(people, 'pace')
  expect(lines.map(({ person }) => person.name)).toEqual(['高明', '我'])
  expect(lines[1]!.points).toEqual([
    [0, 240],
    [1, null],
    [2, 236],
  ])
  // For pace the scale is turned round: 254 s, the slowest, is at the bottom. The longest pace
  // series gives the three names.
  expect([scale.low, scale.high, names.length]).toEqual([254, 236, 3])
  // 240 and 236 average 238 s, which is 3:58. A null counted as 0 would give 2:39.
  expect(comparisonReading(people[0]!, people[1]!).text).toBe('平均配速 3:58 vs 4:12；组间恢复 −35 vs —。')
})

test('ranks are coloured by thirds of the team', () => {
  // With a total of 9, the thirds end at ranks 3 and 6.
  const tones = ranks.map(({ color }) => /success|warning|destructive/.exec(color)![0])
  expect(tones).toEqual(['success', 'success', 'warning', 'warning', 'destructive', 'destructive'])
  // The last of 9 gets 100 × 1 / 9, about 11.
  expect([ranks[0]!.width, Math.round(ranks[5]!.width)]).toEqual([100, 11])
})

test('teammates are only named in controls, which pictures to share leave out', () => {
  const drawing = mount(TeamSessionVisual, { props: { visual: { kind: 'team_session', data } } })
  expect(drawing.text()).toContain('高明')
  for (const control of drawing.element.querySelectorAll('[data-chart-control]')) control.remove()
  expect(drawing.text()).toContain('队内排名')
  expect(drawing.text()).not.toContain('高明')
})
