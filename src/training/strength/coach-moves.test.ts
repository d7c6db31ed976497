/*
 * Checks how the coach's moves are found by name or id, and which picture addresses a move yields.
 */
import { expect, test } from 'vitest'
import { coachMoveById, coachMoveFrameUrls, coachMoveKeyFrames, coachMoveNameIndex } from './coach-moves'

test('a name that several moves share belongs to the first of them', () => {
  const byName = (name: string) => coachMoveNameIndex.get(name)?.key
  // Names are compared with their case: 'side plank' is found, 'Side plank' isn't.
  expect(['立定跳远', '弓步交换跳', 'ankle hops', 'side plank', 'Side plank'].map(byName)).toEqual([
    'broad-jump',
    'lunge-jump',
    'pogo-hops',
    'side-plank',
    undefined,
  ])
  expect(['ssc-14', '0705', '0001', '', null].map((id) => coachMoveById(id)?.key)).toEqual([
    'ssc-standing-broad-jump',
    'side-plank',
    undefined,
    undefined,
    undefined,
  ])
})

test('a move has two frames or four, and none if its key is no safe file name', () => {
  const move = coachMoveNameIndex.get('平板支撑')!
  expect(coachMoveFrameUrls(move)).toEqual([
    '/api/media/orv-coach/plank-a.webp',
    '/api/media/orv-coach/plank-b.webp',
  ])
  expect(coachMoveFrameUrls(coachMoveNameIndex.get('俄罗斯转体')!)).toHaveLength(4)
  // Of four frames, the first and third are the key ones.
  expect([coachMoveKeyFrames(2), coachMoveKeyFrames(4)]).toEqual([
    [0, 1],
    [0, 2],
  ])
  for (const key of ['Plank', 'side plank', 'side--plank', '../plank', '']) {
    // Everything but the key comes from a valid move, so the key alone causes the null.
    expect(coachMoveFrameUrls({ ...move, key })).toBeNull()
  }
})
