/*
 * Follows one team plan from the coach's raw proposal to the choices that are sent, while the
 * defaults, a session's own members and the team itself change. The steps build on each other,
 * because the refs and the returned functions share one state.
 */
import { expect, test } from 'vitest'
import { ref } from 'vue'
import { readProposedParticipants, useParticipants } from './participants'

const member = (userId: number) => ({ userId, username: `${userId}` })
const day = (date: string, ...sessions: object[]) => ({ date, sessions })

test('the members that the coach proposes take part until others are chosen, and former members never do', () => {
  const members = ref([1, 2, 3].map(member))
  const proposal = readProposedParticipants({
    default_engaged_users: ['2', 9],
    days: [
      day('2026-03-10', { name: '慢跑' }, { session: '间歇', engagedUsers: [1, 9] }),
      day('2026-03-12', { engagedUsers: [9] }),
    ],
  })
  // `never` fits any parameter type, so the entries can be passed on without checks for undefined.
  const [easy, fast, gone] = proposal.sessions as [never, never, never]
  const { byDefault, participantsOf, choose, isComplete, choices } = useParticipants(
    proposal,
    () => members.value,
  )
  expect(proposal.sessions.map(({ day: on, name }) => `${on} ${name}`)).toEqual([
    '周二 3/10 慢跑',
    '周二 3/10 间歇',
    '周四 3/12 训练安排',
  ])
  // User 9 isn't in the team. The third session proposed nobody else, so it ends up empty instead
  // of falling back to the default.
  expect([easy, fast, gone].map(participantsOf)).toEqual([[2], [1], []])
  expect(isComplete.value).toBe(false)

  choose(gone, null)
  byDefault.value = [2, 3]
  expect(isComplete.value).toBe(true)
  members.value = [1, 3].map(member)
  expect(choices()).toEqual({
    defaultEngagedUsers: [3],
    participantOverrides: [{ date: '2026-03-10', ordinal: 1, engagedUsers: [1] }],
  })
  // Choosing nobody doesn't mean everybody.
  byDefault.value = []
  expect(isComplete.value).toBe(false)
  expect(useParticipants(readProposedParticipants({}), () => members.value).byDefault.value).toEqual([1, 3])
})
