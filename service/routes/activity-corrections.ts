import type { Context } from 'hono'
import type { LapCorrectionRecord, LapCorrectionSpec } from '../../src/lib/api/corrections.ts'
import { finiteNumberOrNull } from '../../src/lib/checks.ts'
import { fail, ok, refuse, type Routes, type ServiceContext, type ServiceEnv } from '../answers.ts'
import { correct, correctionsOf, type Corrections } from '../corrections/correct.ts'
import { heartRateState, previewHeartRate } from '../corrections/heart-rates.ts'
import { isLapReps, lapCorrectionState, matchLaps, previewLaps } from '../corrections/lap-distances.ts'
import { recordingOf } from '../corrections/recording.ts'
import { requireUser, userOf } from '../sessions.ts'
import type { Activity } from '../training/activity.ts'
import { activityWithId, detailOf, diaryOf, type Diary } from '../training/diary.ts'
import { worldPart } from '../world.ts'

const nextCorrection = worldPart('next-correction-id', () => ({ id: 7001 }))
const newId = (c: ServiceContext) => nextCorrection(c.get('world')).id++

const LEAST_SECONDS = 60

function trimFault({ item, outings, corrections }: Activity): string | null {
  if (item.trainResult.entrySource === 'MANUAL') return 'trim-activity-manual'
  if (!outings.length) return 'trim-activity-need-series'
  return corrections?.laps || corrections?.heartRate ? 'trim-activity-corrected' : null
}

type Change = (
  diary: Diary,
  activity: Activity,
  body: Record<string, unknown>,
  c: ServiceContext,
) => unknown | string

/** A text is the code of a refusal. */
const answerWith = (change: Change) => async (c: Context<ServiceEnv, '/:id'>) => {
  const body = JSON.parse((await c.req.text()) || '{}')
  const diary = diaryOf(c.get('world'), userOf(c))
  const activity = activityWithId(diary, Number(c.req.param('id')))
  if (!activity) return fail(c, 404, 'train-result-not-found')
  const answer = change(diary, activity, body, c)
  return typeof answer === 'string' ? refuse(c, answer) : ok(c, answer)
}

/** Who doesn't want the heart rate of new runs to be repaired by itself */
const byHandOnly = worldPart('heart-rate-by-hand', () => new Set<number>())

/**
 * What a runner sets right of a run. The record as the watch made it stays, and comes back.
 *
 *   POST /api/sample/repair-heart-rate  {trainResultId}   as if it had been done when the run came in
 */
const routes: Routes = (api) => {
  const path = '/statistic/train/:id{[0-9]+}'
  api.use('/statistic/train/*', requireUser)

  api.post(
    `${path}/trim`,
    answerWith((diary, activity, { keepFromSeconds, keepToSeconds }) => {
      const fault = trimFault(activity)
      if (fault) return fault
      const end = recordingOf(activity).seconds.at(-1)!
      const [from, to] = [finiteNumberOrNull(keepFromSeconds), finiteNumberOrNull(keepToSeconds)]
      if (from === null || to === null || from < 0 || to <= from || to > end + 1) return 'trim-range-invalid'
      if (from < 1 && to > end - 1) return 'trim-range-nothing'
      if (to - from < LEAST_SECONDS) return 'trim-range-too-short'
      const before = correctionsOf(activity).trim?.keepFromSeconds ?? 0
      const trim = {
        keepFromSeconds: before + Math.round(from),
        keepToSeconds: before + Math.min(end, Math.round(to)),
      }
      return detailOf(correct(diary, activity, { trim }))
    }),
  )
  api.post(
    `${path}/untrim`,
    answerWith((diary, activity) => {
      if (!activity.corrections?.trim) return 'train-result-not-trimmed'
      return trimFault(activity) ?? detailOf(correct(diary, activity, { trim: undefined }))
    }),
  )

  api.get(
    `${path}/lap-correction`,
    answerWith((diary, activity) => lapCorrectionState(diary, activity)),
  )
  api.post(
    `${path}/lap-correction/preview`,
    answerWith((_, activity, { reps, ...spec }) => {
      if (!reps) return previewLaps(activity, spec)
      return isLapReps(reps) ? matchLaps(activity, reps) : 'lap-correction-invalid-spec'
    }),
  )
  api.post(
    `${path}/lap-corrections`,
    answerWith((diary, activity, body, c) => {
      const { acknowledgedTotalDistance, acknowledgedLapNumbers, ...rest } = body
      const spec: LapCorrectionSpec = rest
      const preview = previewLaps(activity, spec)
      if (typeof preview === 'string') return preview
      if (spec.totalDistanceMeters && !acknowledgedTotalDistance) return 'total-distance-unacknowledged'
      const vouchedFor = Array.isArray(acknowledgedLapNumbers) ? acknowledgedLapNumbers : []
      if (!preview.warningLapNumbers!.every((number) => vouchedFor.includes(number)))
        return 'lap-correction-warnings-unacknowledged'
      const laps: LapCorrectionRecord = {
        id: newId(c),
        trainResultId: activity.item.trainResult.id,
        spec,
        preview,
      }
      correct(diary, activity, { laps })
      return laps
    }),
  )

  api.get(
    `${path}/heart-rate-correction`,
    answerWith((_, activity) => heartRateState(activity)),
  )
  api.post(
    `${path}/heart-rate-correction/preview`,
    answerWith((_, activity, { windows }) => {
      const repair = previewHeartRate(activity, windows)
      return typeof repair === 'string' ? repair : repair.preview
    }),
  )
  api.post(
    `${path}/heart-rate-corrections`,
    answerWith((diary, activity, { windows }, c) => {
      const repair = previewHeartRate(activity, windows)
      if (typeof repair === 'string') return repair
      const id = newId(c)
      correct(diary, activity, { heartRate: { id, windows: repair.windows, createdBy: 'USER' } })
      return { id, trainResultId: activity.item.trainResult.id, windows: repair.windows }
    }),
  )

  api.post('/sample/repair-heart-rate', async (c) => {
    const { trainResultId } = await c.req.json()
    const diary = diaryOf(c.get('world'), userOf(c))
    const activity = activityWithId(diary, trainResultId)!
    const { windows } = previewHeartRate(activity, undefined) as Exclude<
      ReturnType<typeof previewHeartRate>,
      string
    >
    correct(diary, activity, { heartRate: { id: newId(c), windows, createdBy: 'AUTO' } })
    return ok(c)
  })
  api.get('/user/heart-rate-auto-correction', requireUser, (c) =>
    ok(c, { heartRateAutoCorrectionEnabled: !byHandOnly(c.get('world')).has(userOf(c)) }),
  )
  api.put('/user/heart-rate-auto-correction', requireUser, async (c) => {
    const { heartRateAutoCorrectionEnabled } = await c.req.json()
    if (heartRateAutoCorrectionEnabled) byHandOnly(c.get('world')).delete(userOf(c))
    else byHandOnly(c.get('world')).add(userOf(c))
    return ok(c, { heartRateAutoCorrectionEnabled })
  })

  const revert = (kind: 'laps' | 'heartRate', notFound: string) => (c: Context<ServiceEnv, '/:id'>) => {
    const diary = diaryOf(c.get('world'), userOf(c))
    const id = Number(c.req.param('id'))
    const activity = diary.activities.find(({ corrections }) => corrections?.[kind]?.id === id)
    if (!activity) return refuse(c, notFound)
    const undone: Partial<Corrections> = { [kind]: undefined }
    correct(diary, activity, undone)
    return ok(c, { id, trainResultId: activity.item.trainResult.id })
  }
  api.post(
    '/statistic/train/lap-corrections/:id{[0-9]+}/revert',
    revert('laps', 'lap-correction-not-applied'),
  )
  api.post(
    '/statistic/train/heart-rate-corrections/:id{[0-9]+}/revert',
    revert('heartRate', 'heart-rate-correction-not-applied'),
  )
}

export default routes
