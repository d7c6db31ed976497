import { ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { conversationsOf } from '../coach/conversations.ts'
import { people } from '../people.ts'
import { open, userOf } from '../sessions.ts'
import { publish, shareAt, shareOf, type Share } from '../shares.ts'
import { ownActivity, ownDiary } from '../training/caller.ts'
import { savedExport } from '../training/saved-exports.ts'
import { activitySnapshot, calendarSnapshot } from '../training/shown.ts'

/** Links that show something of a runner to people outside. */

type Shown = Pick<Share, 'title' | 'snapshot'>

/** What the coach looked at is nobody else's business. */
const isSaid = ({ role, toolCalls }: { role: string; toolCalls?: unknown }) => role !== 'TOOL' && !toolCalls

/** What a link of each kind shows, or why there is none */
const SHOWN: Record<string, (c: ServiceContext, id: number) => Promise<Shown | string> | Shown | string> = {
  async activity(c, id) {
    const activity = ownActivity(c, id)
    if (!activity) return 'train-result-not-found'
    const owner = people(c.get('world')).get(userOf(c))!
    const snapshot = activitySnapshot(activity.item, await c.req.json(), owner.nickname)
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
  conversation(c, id) {
    const conversation = conversationsOf(c.get('world'), userOf(c)).find((one) => one.id === id)
    if (!conversation) return 'conversation-not-found'
    return { title: conversation.title, snapshot: { messages: conversation.messages.filter(isSaid) } }
  },
}

const routes: Routes = (api) => {
  const path = '/shares/:kind/:id{[0-9]+}'
  const named = (c: ServiceContext) => ({ kind: c.req.param('kind')!, id: Number(c.req.param('id')) })

  api.post(path, async (c) => {
    const { kind, id } = named(c)
    if (!Object.hasOwn(SHOWN, kind)) return refuse(c, 'share-not-supported')
    const shown = await SHOWN[kind]!(c, id)
    if (typeof shown === 'string') return refuse(c, shown)
    const { token, snapshot, createdAt, updatedAt } = publish(c.get('world'), {
      kind,
      id,
      userId: userOf(c),
      ...shown,
    })
    return ok(c, { shareToken: token, enabled: true, snapshot, createdAt, updatedAt })
  })
  api.delete(path, (c) => {
    const { kind, id } = named(c)
    const share = shareOf(c.get('world'), kind, id)
    if (share?.userId !== userOf(c)) return refuse(c, 'share-not-found')
    share.isEnabled = false
    return ok(c)
  })

  api.get('/share-links/:token', open, (c) => {
    const share = shareAt(c.get('world'), c.req.param('token'))
    if (!share) return refuse(c, 'share-not-found')
    const { token: shareToken, kind, title, snapshot, createdAt, updatedAt } = share
    return ok(c, { kind: kind.toUpperCase(), shareToken, title, snapshot, createdAt, updatedAt })
  })
}

export default routes
