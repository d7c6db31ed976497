/*
 * Checks how a captain's question becomes a session drafted for the team. Each test builds its own
 * world and puts questions to it through `glanceAt`, once to read the stored draft and once to
 * read the words that describe it.
 */
import { expect, test } from 'vitest'
import { shiftDateKey } from '../../src/lib/time.ts'
import { glanceAt } from '../figures/glance.ts'
import { createWorld } from '../index.ts'
import { sampleId } from '../people.ts'
import { planDraftOf } from '../plans/draft.ts'
import { canWriteForTeam, draftForTeam, forTeamFigures } from './team-cards.ts'
import { nextOfTeam } from './told/next-of-team.ts'
import { teamLedBy } from './told/team.ts'

test('whoever looks after a team has one more session drafted for it, by feel and without the hurt', () => {
  const world = createWorld()
  const { today } = glanceAt(world, sampleId.captain)
  const date = shiftDateKey(today, 3)
  const question = `给队里${date}加一堂 6×800 米，晚上七点四十`
  const asked = glanceAt(world, sampleId.captain, { question })
  expect(canWriteForTeam(asked)).toBe(true)
  const { generatedPlanId } = draftForTeam(asked)
  const draft = planDraftOf(world, sampleId.captain, generatedPlanId)!
  expect(draft).toMatchObject({
    teamId: expect.any(Number),
    sessions: [{ date, details: { name: '6 × 800 米', scheduledTime: '19:40' } }],
  })
  // Searching the details as text also finds an absolute pace in a nested part of the workout.
  const [session] = draft.sessions
  expect(JSON.stringify(session!.details)).not.toContain('ABSOLUTE')
  expect(session!.participants!.userIds).not.toContain(sampleId.member)
  expect(canWriteForTeam(glanceAt(world, sampleId.member, { question }))).toBe(false)
})

test('where the team meets already, nothing is drafted beside it unless one more is asked for', () => {
  const world = createWorld()
  const asked = (question: string) => glanceAt(world, sampleId.captain, { question })
  // Asks for the team's next session instead of a fixed day, so the questions below are sure to
  // meet one that exists.
  const { day, session } = nextOfTeam(asked(''), teamLedBy(asked('')))!
  expect(forTeamFigures(asked(`给队里${day}安排个长距离`)).there).toContain(session.details!.name)
  // 再 is what lifts the check for an existing session, on the same day as above.
  expect(forTeamFigures(asked(`给队里${day}再加一堂慢跑`)).what).toContain('跑')
})
