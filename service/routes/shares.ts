import { isRecord } from '../../src/lib/checks.ts'
import type { SharedCalendarSnapshot } from '../../src/lib/api/shares.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { conversationsOf } from '../coach/talk/conversations.ts'
import { people } from '../people.ts'
import { publicRoute, userIdOf } from '../sign-in-sessions.ts'
import { publishShare, shareAt, unpublishShare, type Share } from '../shares.ts'
import { ownTeamSession } from '../teams/sessions.ts'
import { allowStrangers, eligibilityFor, joinSharedSession } from '../teams/shared-sessions.ts'
import { ownActivity, ownDiary } from '../training/own-diary.ts'
import { diaryOf, trainSetWithId, type Diary } from '../training/diary.ts'
import { savedExport } from '../training/saved-exports.ts'
import { activitySnapshot, calendarSnapshot, planSnapshot } from '../training/share-snapshots.ts'

/** Links with which runners show a run, session, calendar or conversation to anybody */

type Shown = Pick<Share, 'title' | 'snapshot'> & { letsIn?: boolean }

const bodyOf = async (c: ServiceContext) => {
  const body: unknown = JSON.parse((await c.req.text()) || 'null')
  return isRecord(body) ? body : {}
}

/** A shared conversation doesn't show what the coach looked at. */
const isSaid = ({ role, toolCalls }: { role: string; toolCalls?: unknown }) => role !== 'TOOL' && !toolCalls

/** What a link of each kind shows, or an error code */
const SHOWN: Record<string, (c: ServiceContext, id: number) => Promise<Shown | string> | Shown | string> = {
  async activity(c, id) {
    const activity = ownActivity(c, id)
    if (!activity) return 'train-result-not-found'
    const owner = people(c.get('world')).get(userIdOf(c))!
    const snapshot = activitySnapshot(activity.item, await bodyOf(c), owner.nickname)
    return { title: snapshot.name ?? null, snapshot }
  },
  calendar(c, id) {
    const saved = savedExport(c, id)
    if (!saved) return 'training-calendar-export-not-found'
    const { title, dateFrom, dateTo } = saved.record
    return {
      title: title ?? null,
      snapshot: { title, dateFrom, dateTo, ...calendarSnapshot(ownDiary(c), dateFrom, dateTo) },
    }
  },
  solo_plan(c, id) {
    const session = trainSetWithId(ownDiary(c), id)
    if (!session) return 'trainset-not-found'
    return { title: session.details?.name ?? null, snapshot: planSnapshot(session) }
  },
  async team_plan(c, id) {
    const found = ownTeamSession(c.get('world'), userIdOf(c), id)
    if (!found) return 'trainset-not-found'
    const { team, session } = found
    const letsIn =
      (await bodyOf(c)).allowTeamJoin === true && allowStrangers(c.get('world'), team, userIdOf(c))
    return { title: session.details?.name ?? null, snapshot: planSnapshot(session), letsIn }
  },
  conversation(c, id) {
    const conversation = conversationsOf(c.get('world'), userIdOf(c)).find((one) => one.id === id)
    if (!conversation) return 'conversation-not-found'
    return { title: conversation.title, snapshot: { messages: conversation.messages.filter(isSaid) } }
  },
}

type SharedRun = NonNullable<SharedCalendarSnapshot['sessions']>[number]
/** Identifies a run, even if its kind or its distance has changed since. */
const runOf = ({ date, durationSeconds }: SharedRun) => `${date} ${durationSeconds}`

/**
 * A shared calendar without the runs that were deleted, hidden, trimmed or merged since. Sessions whose run is gone no
 * longer count as done.
 */
function withoutGone(diary: Diary, shown: Share['snapshot']) {
  const calendar = shown as SharedCalendarSnapshot
  const now = calendarSnapshot(diary, calendar.dateFrom, calendar.dateTo)
  const still = new Set(now.sessions!.map(runOf))
  const sessions = calendar.sessions!.filter((session) => still.has(runOf(session)))
  function isStillDone({ date, name }: { date: string; name?: string | null }) {
    const same = now.plans!.filter((plan) => plan.date === date && plan.name === name)
    // If the session was deleted, moved or renamed since, any shared run on that day counts.
    return same.length ? same.some(({ done }) => done) : sessions.some((run) => run.date === date)
  }
  const plans = calendar.plans!.map((plan) => ({ ...plan, done: plan.done && isStillDone(plan) }))
  return { ...shown, plans, sessions }
}

/**
 * A team's session is shown as it is now. Its date is null if it was cancelled, or if the member who shared it has left
 * the team.
 */
function shownNow(c: ServiceContext, { kind, id, userId, title, snapshot }: Share) {
  if (kind === 'calendar') return { title, snapshot: withoutGone(diaryOf(c.get('world'), userId), snapshot) }
  if (kind !== 'team_plan') return { title, snapshot }
  const session = ownTeamSession(c.get('world'), userId, id)?.session
  if (!session) return { title, snapshot: { ...snapshot, date: null } }
  return { title: session.details?.name ?? null, snapshot: planSnapshot(session) }
}

const routes: Routes = (api) => {
  const path = '/shares/:kind/:id{[0-9]+}'
  const named = (c: ServiceContext) => ({ kind: c.req.param('kind')!, id: Number(c.req.param('id')) })

  api.post(path, async (c) => {
    const { kind, id } = named(c)
    if (!Object.hasOwn(SHOWN, kind)) return refuse(c, 'share-not-supported')
    const shown = await SHOWN[kind]!(c, id)
    if (typeof shown === 'string') return refuse(c, shown)
    const { token, snapshot, createdAt, updatedAt } = publishShare(c.get('world'), {
      kind,
      id,
      userId: userIdOf(c),
      ...shown,
    })
    return ok(c, { shareToken: token, enabled: true, snapshot, createdAt, updatedAt })
  })
  api.delete(path, (c) => {
    const isClosed = unpublishShare(c.get('world'), { ...named(c), userId: userIdOf(c) })
    return isClosed ? ok(c) : refuse(c, 'share-not-found')
  })

  /** The link to a runner's planned session only works as long as that session exists. */
  const shareOpened = (c: ServiceContext) => {
    const world = c.get('world')
    const share = shareAt(world, c.req.param('token')!)
    if (share?.kind !== 'solo_plan') return share
    return trainSetWithId(diaryOf(world, share.userId), share.id) && share
  }
  api.get('/share-links/:token', publicRoute, (c) => {
    const share = shareOpened(c)
    if (!share) return refuse(c, 'share-not-found')
    const { token: shareToken, kind, createdAt, updatedAt } = share
    return ok(c, { kind: kind.toUpperCase(), shareToken, ...shownNow(c, share), createdAt, updatedAt })
  })

  // ---- A session of a team ----

  const shownSession = (c: ServiceContext) => {
    const share = shareOpened(c)
    return share?.kind.endsWith('_plan') ? share : null
  }
  api.get('/share-links/:token/plan-eligibility', publicRoute, (c) => {
    const share = shownSession(c)
    return share
      ? ok(c, eligibilityFor(c.get('world'), share, c.get('userId')))
      : refuse(c, 'share-not-found')
  })
  api.post('/share-links/:token/join-team-plan', async (c) => {
    const share = shownSession(c)
    if (!share) return refuse(c, 'share-not-found')
    const fault = joinSharedSession(c.get('world'), share, userIdOf(c), await bodyOf(c))
    return fault ? refuse(c, fault) : ok(c)
  })
}

export default routes
