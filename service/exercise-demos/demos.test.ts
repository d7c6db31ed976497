/*
 * Checks the drawings from two ends: through the service, whether the catalogue's frames are
 * answered with SVG, and directly on the computed bodies, whether bones keep their length and
 * nothing sinks too deep. The bodies are worked out once, when the module loads, and shared by the
 * two geometry tests. Offenders are collected and compared with an empty list, so a failure names
 * them all at once.
 */
import { expect, test } from 'vitest'
import { COACH_LOOP_MOVES, coachMoveFrameUrls } from '@/training/strength/coach-moves'
import { createService } from '../index.ts'
import { bodyOf, measures } from './body.ts'
import { silhouette } from './figure.ts'
import { demos } from './index.ts'
import { distance } from './space.ts'

const poses = [...demos].flatMap(([key, { frames }]) =>
  frames.map((pose, index) => ({ name: `${key} ${index}`, body: bodyOf(pose) })),
)

test('there is a picture for every frame of every move in the catalogue, and none for other frames or moves', async () => {
  const service = createService()
  const drawn = await Promise.all(
    COACH_LOOP_MOVES.flatMap((move) => coachMoveFrameUrls(move)!).map(async (address) => {
      const answer = await service.request(address)
      // A good status isn't enough: the body must also begin as an SVG. Success becomes an empty
      // string, which the filter below drops.
      return answer.ok && (await answer.text()).startsWith('<svg') ? '' : address
    }),
  )
  expect(drawn.filter(Boolean)).toEqual([])
  expect((await service.request('/api/media/orv-coach/plank-c.webp')).status).toBe(404)
  expect((await service.request('/api/media/orv-coach/handstand-a.webp')).status).toBe(404)
})

test('arms and legs have the same length in every pose', () => {
  const stretched = poses.filter(({ body }) => {
    const { thigh, shank, upperArm, forearm } = measures
    const bones = [
      ...body.legs.flatMap(({ hip, knee, ankle }) => [
        distance(hip, knee) - thigh,
        distance(knee, ankle) - shank,
      ]),
      ...body.arms.flatMap(({ shoulder, elbow, wrist }) => [
        distance(shoulder, elbow) - upperArm,
        distance(elbow, wrist) - forearm,
      ]),
    ]
    // Bones that are too short fail as well; 2 cm either way is allowed.
    return bones.some((tooLong) => Math.abs(tooLong) > 0.02)
  })
  expect(stretched.map(({ name }) => name)).toEqual([])
})

test('no pose sinks into the ground', () => {
  // The lowest point of a ball is its centre's height minus its radius. A centre at 0.03 with
  // radius 0.08 reaches -0.05 and fails, as only 4 cm are allowed.
  const sunk = poses.filter(({ body }) =>
    silhouette(body)
      .flat(2)
      .some(({ at, size }) => at[1] - size < -0.04),
  )
  expect(sunk.map(({ name }) => name)).toEqual([])
})
