import { createMiddleware } from 'hono/factory'
import { isRecord } from '../src/lib/checks.ts'
import type { ServiceContext, ServiceEnv } from './responses.ts'
import { matchesPath } from './injected-faults.ts'
import { worldPart } from './world.ts'

/**
 * Other forms in which the real service may send the same answers. The client must be able to read all of them, so
 * tests switch a world over to them; `routes/sample.ts` describes how.
 */

export const answerForms = worldPart('speech', () => ({ isOther: false }))

interface OtherForm {
  at: string
  /** Lists that are sent as pages: the whole answer, or these fields */
  asPages?: true | readonly string[]
  /** Instead of a page, only its list is sent. */
  asList?: true
  /** Query parameters that have no effect: without paging, everything is sent. */
  ignored?: readonly string[]
  /** Fields that are left out of all records */
  missing?: readonly string[]
}
const ACTIVITIES = { asList: true, ignored: ['page', 'size'] } as const
const OTHER_FORMS: readonly OtherForm[] = [
  { at: '/user/*/teams', asPages: true },
  { at: '/team/schedule/query', asPages: ['teamTrainSets', 'trainResults'] },
  { at: '/team/*/photos', asList: true },
  { at: '/team/*/members/*/activities', ...ACTIVITIES },
  { at: '/friends/*/activities', ...ACTIVITIES },
  { at: '/langchain/conversations*', ignored: ['limit', 'before'], missing: ['hasMoreBefore'] },
  { at: '/ai/generated-plans/*', missing: ['canUndo', 'trainSetIds'] },
  { at: '/notification/list', missing: ['senderId', 'actorId'] },
  { at: '/status/me/body', missing: ['readiness', 'stamina'] },
]

/** Replacements that the client doesn't know yet, by field and value */
const NEW_VALUES: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  activityType: { RIDE: 'SNOWSHOE' },
  type: { TEAM_SEGMENT: 'TEAM_WEATHER' },
  dominantPurpose: { SPEED_EXPOSURE: 'HEAT_EXPOSURE' },
  dominantZone: { Z6: 'Z8' },
}

const isEmptyList = (value: unknown) => Array.isArray(value) && !value.length

/** Leaves out fields that are null, an empty list or named in `missing`, and replaces the values in `NEW_VALUES`. */
function simplified(value: unknown, missing: readonly string[]): unknown {
  if (Array.isArray(value)) return value.map((entry) => simplified(entry, missing))
  if (!isRecord(value)) return value
  const present = Object.entries(value).filter(
    ([name, field]) => field !== null && !isEmptyList(field) && !missing.includes(name),
  )
  return Object.fromEntries(
    present.map(([name, field]) => [
      name,
      typeof field === 'string' ? (NEW_VALUES[name]?.[field] ?? field) : simplified(field, missing),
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

function dropParameters(c: ServiceContext, parameters: readonly string[]) {
  const address = new URL(c.req.url)
  for (const name of parameters) address.searchParams.delete(name)
  c.req.raw = new Request(address, c.req.raw)
}

export const sendAlternativeForms = createMiddleware<ServiceEnv>(async (c, next) => {
  if (!answerForms(c.get('world')).isOther || c.req.path.startsWith('/api/sample/')) return next()
  const form = OTHER_FORMS.find(({ at }) => matchesPath(at, c)) ?? { at: '*' }
  if (c.req.method === 'GET' && form.ignored) dropParameters(c, form.ignored)
  await next()
  if (!c.res.headers.get('Content-Type')?.startsWith('application/json')) return
  const answer: unknown = await c.res.clone().json()
  if (!isRecord(answer) || answer.code !== 200) return
  const data = isEmptyList(answer.data) ? null : simplified(reshaped(answer.data, form), form.missing ?? [])
  const { status, headers } = c.res
  c.res = new Response(JSON.stringify({ ...answer, data }), { status, headers })
})
