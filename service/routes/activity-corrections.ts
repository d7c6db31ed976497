/*
 * Lets callers trim their activities, correct lap distances and heart rates, and undo all that.
 * Routes under an activity's id go through `answerWith`, which finds the caller's activity and
 * hands it to a change; routes under a correction's id mostly go through `withDraft`, which finds
 * a draft and answers with its record. In both, a returned text becomes a refusal, so faults from
 * the correction modules can be passed on as they are.
 */
import type { Context } from 'hono'
import type { TrimWindow } from '../../src/lib/api/corrections.ts'
import { fail, ok, refuse, type Routes, type ServiceContext, type ServiceEnv } from '../responses.ts'
import {
  autoCorrectionOptOuts,
  correctHeartRate,
  correctLaps,
  revertCorrection,
} from '../corrections/apply.ts'
import { changeCorrections } from '../corrections/correct.ts'
import {
  applyCorrection,
  discardCorrection,
  findCorrectionDraft,
  recordOfCorrection,
  revertDraft,
  type CorrectionKind,
} from '../corrections/drafts.ts'
import { heartRateState, previewHeartRate } from '../corrections/heart-rates.ts'
import { isLapReps, lapCorrectionState, matchLaps, previewLaps } from '../corrections/lap-distances.ts'
import { parseTrimWindow, trimFault } from '../corrections/trimming.ts'
import type { Activity } from '../runs/activity.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { ownActivity, ownDiary } from '../training/own-diary.ts'
import { detailOf, type Diary } from '../training/diary.ts'
import { keepNotesInPlace } from '../training/notes.ts'
import type { World } from '../world.ts'

type Change = (diary: Diary, activity: Activity, body: Record<string, unknown>, world: World) => unknown

/** If `change` returns a text, it is the code of a refusal. */
const answerWith = (change: Change) => async (c: ServiceContext) => {
  // Routes without a body share this, and an empty text isn't valid JSON, so it is read as an
  // empty object.
  const body = JSON.parse((await c.req.text()) || '{}')
  const activity = ownActivity(c)
  if (!activity) return fail(c, 404, 'train-result-not-found')
  const answer = change(ownDiary(c), activity, body, c.get('world'))
  return typeof answer === 'string' ? refuse(c, answer) : ok(c, answer)
}

/** Without `trim`, the whole recording counts again. */
function trimTo(world: World, diary: Diary, activity: Activity, trim: TrimWindow | undefined) {
  // Must be read before the corrections change. Notes move by the difference between the two
  // starts: from a trim at 60 seconds to one at 90 it is 30, and removing the latter gives -90.
  const before = activity.corrections?.trim?.keepFromSeconds ?? 0
  keepNotesInPlace(world, activity.item.trainResult.id, (trim?.keepFromSeconds ?? 0) - before)
  return detailOf(changeCorrections(diary, activity, { trim }))
}

/**
 * Corrections of activities. What was recorded is kept, and can be restored.
 *
 *   POST /api/sample/repair-heart-rate  {trainResultId}   corrects a run's heart rate as the automatic correction would
 */
const routes: Routes = (api) => {
  const path = '/statistic/train/:id{[0-9]+}'

  api.post(
    `${path}/trim`,
    answerWith((diary, activity, body, world) => {
      const trim = parseTrimWindow(activity, body.keepFromSeconds, body.keepToSeconds)
      return typeof trim === 'string' ? trim : trimTo(world, diary, activity, trim)
    }),
  )
  api.post(
    `${path}/untrim`,
    answerWith((diary, activity, _, world) => {
      if (!activity.corrections?.trim) return 'train-result-not-trimmed'
      // The trim is only removed if `trimFault` finds nothing; otherwise its result is the answer.
      return trimFault(activity) ?? trimTo(world, diary, activity, undefined)
    }),
  )

  api.get(
    `${path}/lap-correction`,
    answerWith((diary, activity) => lapCorrectionState(diary, activity)),
  )
  api.post(
    `${path}/lap-correction/preview`,
    answerWith((_, activity, { reps, ...spec }) => {
      // With `reps` the laps are matched to them, and the rest of the body is ignored; without,
      // the rest is the spec to preview.
      if (!reps) return previewLaps(activity, spec)
      return isLapReps(reps) ? matchLaps(activity, reps) : 'lap-correction-invalid-spec'
    }),
  )
  api.post(
    `${path}/lap-corrections`,
    answerWith((diary, activity, body, world) => correctLaps(world, diary, activity, body)),
  )

  api.get(
    `${path}/heart-rate-correction`,
    answerWith((_, activity) => heartRateState(activity)),
  )
  api.post(
    `${path}/heart-rate-correction/preview`,
    answerWith((_, activity, { windows }) => {
      const repair = previewHeartRate(activity, windows)
      // The repair holds more than the client needs for a preview, so only that part is sent.
      return typeof repair === 'string' ? repair : repair.preview
    }),
  )
  api.post(
    `${path}/heart-rate-corrections`,
    answerWith((diary, activity, { windows }, world) =>
      correctHeartRate(world, diary, activity, 'USER', windows),
    ),
  )
  api.post('/sample/repair-heart-rate', async (c) => {
    // This path has no id, so the activity's id comes from the body. No windows are passed on,
    // unlike in the correction by the user.
    const activity = ownActivity(c, (await c.req.json()).trainResultId)!
    return ok(c, correctHeartRate(c.get('world'), ownDiary(c), activity, 'AUTO'))
  })

  // Only those who opted out are stored, so the correction is on for everybody who never chose.
  // Enabling it therefore deletes an entry, and disabling it adds one.
  api.get('/user/heart-rate-auto-correction', (c) =>
    ok(c, { heartRateAutoCorrectionEnabled: !autoCorrectionOptOuts(c.get('world')).has(userIdOf(c)) }),
  )
  api.put('/user/heart-rate-auto-correction', async (c) => {
    const { heartRateAutoCorrectionEnabled } = await c.req.json()
    if (heartRateAutoCorrectionEnabled) autoCorrectionOptOuts(c.get('world')).delete(userIdOf(c))
    else autoCorrectionOptOuts(c.get('world')).add(userIdOf(c))
    return ok(c, { heartRateAutoCorrectionEnabled })
  })

  // ---- The coach's drafts, and undoing any correction by its own id ----

  const corrections = (kind: CorrectionKind, name: string) => {
    // `kind` selects the corrections, and `name` appears in paths and refusal codes. For `lap`
    // this gives `/statistic/train/lap-corrections/7`, where 7 is the correction's id and not the
    // activity's.
    const one = `/statistic/train/${name}-corrections/:id{[0-9]+}`
    const draftIn = (c: Context<ServiceEnv, '/:id'>) =>
      findCorrectionDraft(c.get('world'), userIdOf(c), kind, Number(c.req.param('id')))
    type Draft = NonNullable<ReturnType<typeof draftIn>>
    /** If `act` returns a text, it is the code of a refusal. */
    const withDraft =
      (act: (c: ServiceContext, draft: Draft) => Promise<string | void> | string | void) =>
      async (c: Context<ServiceEnv, '/:id'>) => {
        const draft = draftIn(c)
        if (!draft) return refuse(c, `${name}-correction-not-found`)
        const refusal = await act(c, draft)
        // The record is read after `act`, so the answer shows the status that the change led to.
        return refusal ? refuse(c, refusal) : ok(c, recordOfCorrection(c.get('world'), draft))
      }
    api.get(
      one,
      withDraft(() => {}),
    )
    api.post(
      `${one}/apply`,
      withDraft(async (c, draft) => {
        // The body may be empty; then no lap numbers are acknowledged and `undefined` is passed
        // on.
        const { acknowledgedLapNumbers } = JSON.parse((await c.req.text()) || '{}')
        return applyCorrection(c.get('world'), draft, acknowledgedLapNumbers)
      }),
    )
    api.post(
      `${one}/discard`,
      withDraft((c, draft) => {
        // A draft that was already applied or discarded has another status and is refused.
        if (recordOfCorrection(c.get('world'), draft).status !== 'DRAFT')
          return `${name}-correction-not-draft`
        discardCorrection(draft)
      }),
    )
    api.post(`${one}/revert`, (c) => {
      const id = Number(c.req.param('id'))
      const draft = draftIn(c)
      // The id may belong to a draft or to a correction made without one. Drafts come first, and a
      // draft that can't be reverted is refused instead of being looked up among the activities'
      // own corrections.
      if (draft && revertDraft(c.get('world'), draft)) return ok(c, recordOfCorrection(c.get('world'), draft))
      const activity = draft ? undefined : revertCorrection(ownDiary(c), kind, id)
      if (!activity) return refuse(c, `${name}-correction-not-applied`)
      // Without a draft there is no record to send, so the answer is put together here.
      return ok(c, { id, trainResultId: activity.item.trainResult.id, status: 'REVERTED' })
    })
  }
  corrections('laps', 'lap')
  corrections('heartRate', 'heart-rate')
}

export default routes
