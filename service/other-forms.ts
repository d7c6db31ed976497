import { createMiddleware } from 'hono/factory'
import { isRecord } from '../src/lib/checks.ts'
import type { ServiceContext, ServiceEnv } from './responses.ts'
import { isAt } from './injected-faults.ts'
import { worldPart } from './world.ts'

/**
 * What a runner's own service may answer in place of this one's answers: the client promises to read all of it. A world
 * speaks so when `routes/sample.ts` is asked for it.
 */
export const speech = worldPart('speech', () => ({ isOther: false }))

interface OtherForm {
  at: string
  /** The answer's lists that come as pages: itself, or these fields */
  asPages?: true | readonly string[]
  /** The page comes as its list. */
  asList?: true
  /** What it doesn't listen to: it knows of no pages, and answers with everything. */
  unheard?: readonly string[]
  /** What it doesn't tell, in whichever record */
  untold?: readonly string[]
}
const ACTIVITIES = { asList: true, unheard: ['page', 'size'] } as const
const OTHER_FORMS: readonly OtherForm[] = [
  { at: '/user/*/teams', asPages: true },
  { at: '/team/schedule/query', asPages: ['teamTrainSets', 'trainResults'] },
  { at: '/team/*/photos', asList: true },
  { at: '/team/*/members/*/activities', ...ACTIVITIES },
  { at: '/friends/*/activities', ...ACTIVITIES },
  { at: '/langchain/conversations*', unheard: ['limit', 'before'], untold: ['hasMoreBefore'] },
  { at: '/ai/generated-plans/*', untold: ['canUndo', 'trainSetIds'] },
  { at: '/notification/list', untold: ['senderId', 'actorId'] },
  { at: '/status/me/body', untold: ['readiness', 'stamina'] },
]

/** Kinds that are new to the client */
const GROWN: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  activityType: { RIDE: 'SNOWSHOE' },
  type: { TEAM_SEGMENT: 'TEAM_WEATHER' },
  dominantPurpose: { SPEED_EXPOSURE: 'HEAT_EXPOSURE' },
  dominantZone: { Z6: 'Z8' },
}

const isEmptyList = (value: unknown) => Array.isArray(value) && !value.length

/** What is null or empty may as well be missing. */
function retold(value: unknown, untold: readonly string[]): unknown {
  if (Array.isArray(value)) return value.map((entry) => retold(entry, untold))
  if (!isRecord(value)) return value
  const told = Object.entries(value).filter(
    ([name, field]) => field !== null && !isEmptyList(field) && !untold.includes(name),
  )
  return Object.fromEntries(
    told.map(([name, field]) => [
      name,
      typeof field === 'string' ? (GROWN[name]?.[field] ?? field) : retold(field, untold),
    ]),
  )
}

const pageOf = (list: unknown) => ({ content: list, last: true })

function reshaped(data: unknown, { asPages, asList }: OtherForm): unknown {
  if (asPages === true) return pageOf(data)
  if (!isRecord(data)) return data
  if (asList) return data.content
  return { ...data, ...Object.fromEntries((asPages ?? []).map((name) => [name, pageOf(data[name])])) }
}

function forget(c: ServiceContext, parameters: readonly string[]) {
  const address = new URL(c.req.url)
  for (const name of parameters) address.searchParams.delete(name)
  c.req.raw = new Request(address, c.req.raw)
}

export const speakOtherwise = createMiddleware<ServiceEnv>(async (c, next) => {
  if (!speech(c.get('world')).isOther || c.req.path.startsWith('/api/sample/')) return next()
  const form = OTHER_FORMS.find(({ at }) => isAt(at, c)) ?? { at: '*' }
  if (c.req.method === 'GET' && form.unheard) forget(c, form.unheard)
  await next()
  if (!c.res.headers.get('Content-Type')?.startsWith('application/json')) return
  const answer: unknown = await c.res.clone().json()
  if (!isRecord(answer) || answer.code !== 200) return
  const data = isEmptyList(answer.data) ? null : retold(reshaped(answer.data, form), form.untold ?? [])
  const { status, headers } = c.res
  c.res = new Response(JSON.stringify({ ...answer, data }), { status, headers })
})
