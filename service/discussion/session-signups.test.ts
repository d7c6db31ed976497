/*
 * Checks that a team's planned session and the sign-up card about it stay in step, by sending the
 * service the requests of several people. Each test lets `begin` plan a session for Sunday, 27
 * December 2026, and post its card, then answers, edits or withdraws it and reads what cards,
 * lists, links and inboxes show. The clock is moved by hand, so a test sets the time first and
 * looks for reminders after that.
 */
import { expect, test } from 'vitest'
import type { AppNotification } from '../../src/lib/api/notifications.ts'
import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import type { PlanShareEligibility, PublicShare } from '../../src/lib/api/shares.ts'
import type { DiscussionMessage, DiscussionPage, SignupPreview } from '../../src/lib/api/team-discussion.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { sampleId, type SampleName } from '../people.ts'

const talk = '/team/501/discussion'
const variant = (id: string, name: string) => ({ id, name, details: { activityType: 'RUN', name } })
const inGroups = (...variants: ReturnType<typeof variant>[]) => ({
  teamPlanGroups: { variants, assignments: { [sampleId.member]: 'a', [sampleId.hemiao]: 'b' } },
})
/**
 * The captain is on the session's list but in none of these groups, and the slow group starts
 * empty. Tests below rely on both.
 */
const GROUPS = inGroups(variant('a', '快组'), variant('b', '中组'), variant('c', '慢组'))

/** On a Tuesday, the captain asks the team who comes to Sunday's session. Three members are on the session's list. */
async function begin(details: TrainSetDetails = {}) {
  const service = await startOwnService()
  // Takes a day and time of December 2026 in UTC+8, such as 22T10:00. Just the distance to the
  // real clock is stored, so time runs on during a test, and expected minutes hold as long as it
  // is quick.
  const at = (moment: string) => {
    service.world.clockOffset = Date.parse(`2026-12-${moment}:00+08:00`) - Date.now()
  }
  at('22T10:00')
  const calls = new Map<SampleName, ReturnType<typeof clientFor>>()
  // Keeps one client for each person, so that later calls in a test go on with the same one.
  const as = (person: SampleName) => {
    if (!calls.has(person)) calls.set(person, clientFor(service, person))
    return calls.get(person)!
  }
  // Automatic replies from teammates would change the discussion meanwhile.
  await as('captain')('POST', '/sample/talk', { answers: false })
  const session = {
    teamId: 501,
    date: '2026-12-27',
    engagedUsers: [sampleId.captain, sampleId.member, sampleId.hemiao],
    details: { activityType: 'RUN', name: '早起慢跑', scheduledTime: '07:00', location: '西门', ...details },
  }
  const { id } = (await as('captain')<TrainSet>('POST', '/team/schedule/trainset', session)).data
  // The title sent here is a filler. The card's title is expected to come from the session: its
  // day, its time and its name.
  const ask = async (person: SampleName) =>
    (
      await as(person)<DiscussionMessage>('POST', `${talk}/messages`, {
        kind: 'SIGNUP',
        title: '…',
        teamTrainSetId: id,
      })
    ).data
  const { id: messageId } = await ask('captain')
  const card = `${talk}/messages/${messageId}`
  // The range reaches a week past the planned day, so the session is still found after a test has
  // moved it.
  const find = async () => {
    const range = 'teamId=501&dateFrom=2026-12-20&dateTo=2027-01-03'
    const { data } = await as('captain')<{ teamTrainSets: TrainSet[] }>(
      'GET',
      `/team/schedule/query?${range}`,
    )
    return data.teamTrainSets.find((one) => one.id === id)!
  }
  return {
    at,
    as,
    id,
    ask,
    card,
    messageId,
    find,
    /** Changes part of the session, and sends the rest as it is now. */
    async edit({ details: changes, ...more }: Partial<TrainSet>) {
      // Details are merged one level deep, and other fields are replaced. A change to
      // `teamPlanGroups` must therefore bring all its variants and assignments, not just the ones
      // that differ.
      const { date, details: now, engagedUsers } = await find()
      const body = { date, engagedUsers, details: { ...now, ...changes }, ...more }
      return as('captain')('PUT', `/team/schedule/trainset/${id}`, body)
    },
    withdraw: () => as('captain')('DELETE', `/team/schedule/trainset/${id}`),
    seenBy: async (person: SampleName) => (await as(person)<DiscussionMessage>('GET', card)).data.signup!,
    // A null response takes an earlier answer back. The pace group is the card's own number for
    // it, not the letter that the plan uses.
    answer: (person: SampleName, response: string | null, paceGroup: number | null = null) =>
      as(person)<DiscussionMessage>('PUT', `${card}/signup`, { response, paceGroup }),
    /** Texts of the notices of one type about this session, the newest last, without the one that asks who comes */
    async toldTo(person: SampleName, type: string) {
      const { data } = await as(person)<{ records: AppNotification[] }>('GET', '/notification/list?size=50')
      // Notices are recognised by the session's name somewhere in their content, so a test that
      // renamed the session would lose sight of them.
      const isOfSession = ({ content }: AppNotification) =>
        /早起慢跑/.test(JSON.stringify(content)) && !/开始报名了/.test(JSON.stringify(content))
      return data.records
        .filter((notice) => notice.type === type && isOfSession(notice))
        .map(({ content }) => (content as { text?: string }).text)
        .reverse()
    },
  }
}

/**
 * Each row has the change, the fields that the card and its preview must show afterwards, and the
 * text of the notice. With only a part of the day there is no starting time, so `startAt` is null.
 * The notice names the place only if that is what changed.
 */
const MOVES: [string, Partial<TrainSet>, object, string][] = [
  [
    'to another day',
    { date: '2026-12-28' },
    { title: '12月28日 周一 07:00 早起慢跑', startAt: '2026-12-28T07:00:00+08:00' },
    '早起慢跑改到 12月28日 周一 07:00',
  ],
  [
    'to another hour',
    { details: { scheduledTime: '06:30' } },
    { title: '12月27日 周日 06:30 早起慢跑', startAt: '2026-12-27T06:30:00+08:00' },
    '早起慢跑改到 12月27日 周日 06:30',
  ],
  [
    'from an exact hour to the morning',
    { details: { scheduledTime: null, slot: 'AM' } },
    { title: '12月27日 周日 上午 早起慢跑', startAt: null },
    '早起慢跑改到 12月27日 周日 上午',
  ],
  [
    'to another place',
    { details: { location: '东门' } },
    { place: '东门' },
    '早起慢跑改到 12月27日 周日 07:00 · 东门',
  ],
]
test.each(MOVES)(
  'when a session is moved %s, its sign-up and the links to it show that, and a member on its list is notified',
  async (_, change, told, text) => {
    // One member comes and another declines, so the test can tell that the move keeps both
    // answers, while the notice goes only to the one who is still expected.
    const { as, ask, card, messageId, id, edit, answer, seenBy, toldTo } = await begin()
    await answer('member', 'GOING')
    await answer('hemiao', 'DECLINED')
    const { code } = (await as('captain')<{ code: string }>('POST', '/team/501/invite-code')).data
    const { data: share } = await as('captain')<{ shareToken: string }>('POST', `/shares/team_plan/${id}`, {
      allowTeamJoin: true,
    })
    const answered = { kind: 'TEXT', body: '我到', replyToMessageId: messageId }
    await as('member')('POST', `${talk}/messages`, answered)
    // This page is read after the quoting message was posted and before the edit, so its cursor
    // separates what was already on the screen from what the edit changes.
    const { data: talked } = await as('member')<DiscussionPage>('GET', `${talk}/messages`)
    await edit(change)

    const signup = await seenBy('member')
    expect(signup).toMatchObject({ ...told, mine: 'GOING', goingCount: 1, declinedCount: 1, closed: false })
    expect(await toldTo('member', 'TEAM_PLAN_CHANGED')).toEqual([text])
    expect(await toldTo('hemiao', 'TEAM_PLAN_CHANGED')).toEqual([])
    // Discussions on the screen get the change, also in messages that quote the sign-up. Somebody who asks again who
    // comes gets the existing message.
    const { data: news } = await as('member')<DiscussionPage>(
      'GET',
      `${talk}/messages?updatedSince=${talked.cursor}`,
    )
    expect(news.items.find(({ id }) => id === messageId)).toMatchObject({ signup: told })
    // The quoting message itself wasn't edited. It has to come again because the title that it
    // quotes is now a different one.
    expect(news.items.find(({ body }) => body === '我到')).toMatchObject({
      quotedMessage: { id: messageId, body: signup.title },
    })
    expect((await ask('hemiao')).id).toBe(messageId)

    const preview = await as('stranger')<SignupPreview>('GET', `${card}/signup-preview?code=${code}`)
    expect(preview.data).toMatchObject({ ...told, goingCount: 1 })
    const link = `/share-links/${share.shareToken}`
    // Rows that change the hour or the place have no date of their own and keep the planned day.
    const date = change.date ?? '2026-12-27'
    expect((await as('stranger')<PublicShare>('GET', link)).data).toMatchObject({ snapshot: { date } })
    expect(
      (await as('stranger')<PlanShareEligibility>('GET', `${link}/plan-eligibility`)).data,
    ).toMatchObject({
      // Like the sign-up, it leaves out the captain, who takes part, but hasn't answered.
      activity: { date, location: signup.place, goingCount: 1 },
    })
  },
)

test('members on the list are reminded an hour before the session, and again if it is moved after that', async () => {
  const { at, edit, answer, toldTo } = await begin()
  await answer('hemiao', 'DECLINED')
  await edit({ date: '2026-12-26', details: { scheduledTime: '19:00' } })
  const reminded = () => toldTo('captain', 'TEAM_SIGNUP')
  // This is 61 minutes before the start, just outside the last hour.
  at('26T17:59')
  expect(await reminded()).toEqual([])
  at('26T18:01')
  const first = '12月26日 周六 19:00 早起慢跑 一小时后开始'
  // With 59 minutes left the text still says an hour, since it counts minutes only below 50. The
  // inbox is read twice to show that the second reading adds no other reminder.
  expect([await reminded(), await reminded()]).toEqual([[first], [first]])
  expect(await toldTo('hemiao', 'TEAM_SIGNUP')).toEqual([])
  // This member is on the list, but gets no reminder, because he mustn't run with his injured leg.
  expect(await toldTo('member', 'TEAM_SIGNUP')).toEqual([])

  // Moved to half an hour from now, the session needs another reminder.
  await edit({ details: { scheduledTime: '18:31' } })
  // Sent reminders are remembered by message and starting time, so the new time counts as not yet
  // reminded. From 18:01 to 18:31 there are 30 minutes, few enough to be named.
  expect(await reminded()).toEqual([first, '12月26日 周六 18:31 早起慢跑 30 分钟后开始'])
  // This is 55 minutes before the time for which the session was first planned. A reminder that
  // still went by the old time would turn up here.
  at('27T06:05')
  expect(await reminded()).toHaveLength(2)
})

test('a withdrawn session takes no answers, members on its list are notified, and links to it no longer show when and where it was to take place', async () => {
  const { at, as, id, card, withdraw, answer, seenBy, toldTo } = await begin()
  await answer('member', 'GOING')
  await answer('hemiao', 'DECLINED')
  // The code and the share link are made while the session still exists, because the test is about
  // links that people already have.
  const { code } = (await as('captain')<{ code: string }>('POST', '/team/501/invite-code')).data
  const { data: share } = await as('captain')<{ shareToken: string }>('POST', `/shares/team_plan/${id}`, {
    allowTeamJoin: true,
  })
  await withdraw()
  // The member's own answer stays on the card, although the sign-up is closed.
  expect(await seenBy('member')).toMatchObject({ cancelled: true, closed: true, mine: 'GOING' })
  expect(await answer('hemiao', 'GOING')).toMatchObject({ msg: 'signup-withdrawn' })
  expect(await toldTo('member', 'TEAM_PLAN_CHANGED')).toEqual(['12月27日 周日 07:00 早起慢跑取消了'])
  expect(await toldTo('hemiao', 'TEAM_PLAN_CHANGED')).toEqual([])

  expect(await as('stranger')('GET', `${card}/signup-preview?code=${code}`)).toMatchObject({
    msg: 'signup-not-found',
  })
  const link = `/share-links/${share.shareToken}`
  // The link still opens, but without a date. The whole snapshot is searched as text, so that the
  // hour and the place can't remain in some other field.
  const shown = (await as('stranger')<PublicShare>('GET', link)).data
  expect(shown).toMatchObject({ snapshot: { date: null } })
  expect(JSON.stringify(shown.snapshot)).not.toMatch(/07:00|西门/)
  expect((await as('stranger')('GET', `${link}/plan-eligibility`)).data).not.toHaveProperty('activity')
  // Without the withdrawal, the captain would be reminded now, 55 minutes before the start.
  at('27T06:05')
  expect(await toldTo('captain', 'TEAM_SIGNUP')).toEqual([])
})

test('a session without a time takes answers until its day is over', async () => {
  const { at, answer, find } = await begin({ scheduledTime: null, slot: 'AM' })
  // The last minute of the session's day in UTC+8 is still open, and the midnight that follows is
  // closed.
  at('27T23:59')
  expect((await answer('member', 'GOING')).data.signup).toMatchObject({ startAt: null, closed: false })
  at('28T00:00')
  expect(await answer('member', 'DECLINED')).toMatchObject({ msg: 'signup-closed' })
  // An accepted decline would take the member off the list, so this shows that the refused one
  // changed nothing.
  expect((await find()).engagedUsers).toContain(sampleId.member)
})

test('a sign-up and its session have the same groups, and members are notified of changes to their own group', async () => {
  const { as, card, edit, answer, seenBy, find, toldTo } = await begin(GROUPS)
  const groupsSeen = async () => (await seenBy('member')).paceGroups!
  // The card has numbers of its own for the groups. Answers and `regroup` need these ids, while
  // the plan's assignments use the letters.
  const [fast, middle, slow] = await groupsSeen()
  // The member hasn't answered yet. The group comes from the plan's assignments.
  expect((await seenBy('member')).mineGroup).toBe(fast!.id)
  // Sends the complete list: a group that is missing from it is to be removed, and one without an
  // id is new.
  const regroup = (person: SampleName, groups: object[]) =>
    as(person)<DiscussionMessage>('PUT', `${card}/signup-groups`, { groups })

  // The middle group can't be removed: somebody was put into it, even though they haven't answered.
  expect(await regroup('captain', [fast!, slow!])).toMatchObject({ msg: 'signup-group-not-empty' })
  expect(await regroup('member', [fast!, middle!])).toMatchObject({ msg: 'permission-denied' })
  // One request renames the fast group, keeps the middle one, drops the empty slow one and adds
  // another. Only the renaming touches a group with the member in it, so there is one notice, and
  // none for the person in the middle group.
  await regroup('captain', [{ ...fast, name: '飞组' }, middle!, { name: '新人组', pace: null }])
  expect((await find()).details!.teamPlanGroups!.variants!.map(({ name }) => name)).toEqual([
    '飞组',
    '中组',
    '新人组',
  ])
  expect(await toldTo('member', 'TEAM_PLAN_CHANGED')).toEqual(['早起慢跑：快组改叫飞组'])
  expect(await toldTo('hemiao', 'TEAM_PLAN_CHANGED')).toEqual([])
  const [, , beginners] = await groupsSeen()
  // The id was read before the slow group was removed, so it stands for a choice on an outdated
  // screen.
  expect(await answer('captain', 'GOING', slow!.id)).toMatchObject({ msg: 'signup-group-required' })
  expect((await answer('captain', 'GOING', beginners!.id)).data.signup).toMatchObject({ goingCount: 1 })

  // The captain removes the fast group in the session's own editor.
  const { variants, assignments } = (await find()).details!.teamPlanGroups!
  // The member's assignment is taken out along with the group, so that the edited plan has nobody
  // in a group that no longer exists.
  const { [sampleId.member]: _, ...others } = assignments
  await edit({ details: { teamPlanGroups: { variants: variants!.slice(1), assignments: others } } })
  // An array in `toMatchObject` must have the same length, so this also proves that the fast group
  // is gone from the card.
  expect(await groupsSeen()).toMatchObject([{ name: '中组' }, { name: '新人组', goingCount: 1 }])
  expect((await toldTo('member', 'TEAM_PLAN_CHANGED')).at(-1)).toBe(
    '12月27日 周日 07:00 早起慢跑没有飞组了，重新选一组',
  )
})

const groupedAs = (assignments: Record<number, string>, ...variants: ReturnType<typeof variant>[]) => ({
  details: { teamPlanGroups: { variants, assignments } },
})
const [fastGroup, middleGroup, slowGroup] = GROUPS.teamPlanGroups.variants as [
  ReturnType<typeof variant>,
  ReturnType<typeof variant>,
  ReturnType<typeof variant>,
]
// Both rows leave the same person on the list without a group: in the first, nobody is assigned
// when the groups arrive, and in the second, that person's group disappears.
test.each([
  ['is split into groups', {}, groupedAs({}, fastGroup, middleGroup), '分组了，选一组'],
  [
    'drops a group',
    GROUPS,
    groupedAs({ [sampleId.member]: 'a' }, fastGroup, slowGroup),
    '没有中组了，重新选一组',
  ],
])(
  'when a session %s, a member who is left without a group is notified of further changes until they decline',
  async (_, before, change, why) => {
    const { as, id, edit, withdraw, toldTo } = await begin(before)
    await edit(change)
    // Day and place change in one edit, which must give a single notice with both, and with the
    // request to choose a group.
    await edit({ date: '2026-12-28', details: { location: '东门' } })
    const heard = [`12月27日 周日 07:00 早起慢跑${why}`, '早起慢跑改到 12月28日 周一 07:00 · 东门，选一组']
    expect(await toldTo('hemiao', 'TEAM_PLAN_CHANGED')).toEqual(heard)

    // Leaving counts as declining, so the move to the 29th must go unheard. Choosing a group
    // brings the person back, and the withdrawal is heard again. The final list, with one more
    // text and not two, proves both.
    await as('hemiao')('PUT', `/team/trainset/${id}/leave`)
    await edit({ date: '2026-12-29' })
    await as('hemiao')('PUT', `/team/trainset/${id}/group`, { groupId: 'a' })
    await withdraw()
    expect(await toldTo('hemiao', 'TEAM_PLAN_CHANGED')).toEqual([
      ...heard,
      '12月29日 周二 07:00 早起慢跑取消了',
    ])
    // Members who were never on the list get no notice.
    expect(await toldTo('liangdong', 'TEAM_PLAN_CHANGED')).toEqual([])
  },
)

test('when a session gets groups, members are notified of their own, and those without one no longer count as coming', async () => {
  const { edit, answer, seenBy, toldTo } = await begin()
  // The captain answers before there are groups and is assigned to none, so the new groups undo
  // this answer on the card.
  await answer('captain', 'GOING')
  await edit({ details: GROUPS })
  expect(await toldTo('member', 'TEAM_PLAN_CHANGED')).toEqual(['早起慢跑：你分到快组'])
  expect(await seenBy('captain')).toMatchObject({ goingCount: 0, mine: null, mineGroup: null })
  // The groups stay the same, but the second assignment is missing, which takes that person out of
  // the middle group.
  await edit({
    details: { teamPlanGroups: { ...GROUPS.teamPlanGroups, assignments: { [sampleId.member]: 'a' } } },
  })
  expect(await toldTo('hemiao', 'TEAM_PLAN_CHANGED')).toEqual([
    '早起慢跑：你分到中组',
    '12月27日 周日 07:00 早起慢跑的中组里没有你了',
  ])
})

test('a sign-up’s card counts the answers, while the session’s list has everybody who is expected', async () => {
  const { as, id, edit, answer, seenBy, find, toldTo } = await begin({ openToTeamJoin: false })
  // Gives the length of the session's list, then the card's numbers of those who come and those
  // who declined. At first that is 3, 0 and 0, because people on the list are expected without
  // having answered.
  const counts = async () => {
    const { goingCount, declinedCount } = await seenBy('captain')
    return [(await find()).engagedUsers!.length, goingCount, declinedCount]
  }
  expect(await counts()).toEqual([3, 0, 0])
  await answer('member', 'GOING')
  expect(await counts()).toEqual([3, 1, 0])
  await answer('member', 'DECLINED')
  // Declining takes the member off the list, and taking the answer back below restores the place,
  // since the captain had planned it.
  expect(await counts()).toEqual([2, 0, 1])
  expect(await toldTo('captain', 'TEAM_PLAN_DECLINED')).toHaveLength(1)
  await answer('member', null)
  expect(await counts()).toEqual([3, 0, 0])

  // On the card the whole team can answer, even if the session was planned for only some. In the plan, others can
  // join only once the session is open to the team.
  await answer('gaoming', 'GOING')
  const joinThere = () => as('liangdong')('PUT', `/team/trainset/${id}/join`)
  expect(await joinThere()).toMatchObject({ msg: 'team-plan-not-open' })
  await edit({ details: { openToTeamJoin: true } })
  await joinThere()
  // The three planned people and two who joined make five, and only those two have answered that
  // they come.
  expect(await counts()).toEqual([5, 2, 0])
  await as('member')('PUT', `/team/trainset/${id}/leave`)
  expect(await seenBy('member')).toMatchObject({ mine: 'DECLINED', declinedCount: 1 })
  await answer('member', null)
  // This edit sends the list back with a person on it who is there just because of an answer. That
  // mustn't turn them into a planned member: when they take the answer back, the list goes from 5
  // to 4.
  await edit({ date: '2026-12-28' })
  await answer('gaoming', null)
  expect(await counts()).toEqual([4, 1, 0])
  // The captain takes one person off the list, and puts another one back who had declined.
  await answer('hemiao', 'DECLINED')
  const { captain, member, hemiao } = sampleId
  // The captain's list overrules the answers: the one who had declined is expected again, and the
  // one who had joined is off both the list and the card's count.
  await edit({ engagedUsers: [captain, member, hemiao] })
  expect(await counts()).toEqual([3, 0, 0])
  expect((await toldTo('liangdong', 'TEAM_PLAN_CHANGED')).at(-1)).toBe(
    '12月28日 周一 07:00 早起慢跑的名单里没有你了',
  )
})
