import { expect, test } from 'vitest'
import { matchCoachMove } from './match-move'

test.each([
  // One of the move's own names
  ['Goblet Squat', 'goblet-squat'],
  ['立定跳远', 'broad-jump'],
  // With notes before or after the name
  ['哑铃保加利亚分腿蹲（每侧）', 'bulgarian'],
  ['单腿臀桥（左右各10次）', 'single-leg-bridge'],
  ['深蹲（3×10）', 'bodyweight-squat'],
  ['高脚杯深蹲(轻)', 'goblet-squat'],
  ['臀桥 · 保持', 'glute-bridge'],
  ['臀桥—热身', 'glute-bridge'],
  ['每侧台阶上步', 'step-up'],
  // With one or two words at the end that don't matter
  ['平板支撑保持：', 'plank'],
  ['俯卧撑保持练习', 'push-up'],
  // The first of several
  ['臀桥或单腿臀桥', 'glute-bridge'],
  ['哑铃罗马尼亚硬拉/单腿硬拉', 'rdl'],
  ['死虫、鸟狗', 'dead-bug'],
  // Among words that don't change the move
  ['弹力带 臀桥', 'glute-bridge'],
  ['慢速离心北欧挺', 'nordic'],
  ['左右交替侧弓步', 'lateral-lunge'],
  ['轻负重深蹲', 'bodyweight-squat'],
  // No move shows these.
  ['深蹲跳跃', undefined],
  ['宽距俯卧撑', undefined],
  ['kettlebell swing', undefined],
  ['负重臀桥 3组', undefined],
  ['蹲', undefined],
  ['  ', undefined],
  [null, undefined],
])('the move that shows the exercise "%s" is %s', (name, key) => {
  expect(matchCoachMove(name)?.key).toBe(key)
})
