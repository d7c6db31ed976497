/*
 * Looks up an activity in the caller's own diary and compares its reps with the help of that
 * diary; an unknown id gets 404.
 */
import { fail, ok, type Routes } from '../responses.ts'
import { ownActivity, ownDiary } from '../training/own-diary.ts'
import { compareReps } from '../training/rep-compare.ts'

const routes: Routes = (api) => {
  api.get('/segments/rep-compare', (c) => {
    const activity = ownActivity(c, c.req.query('trainResultId'))
    return activity ? ok(c, compareReps(ownDiary(c), activity)) : fail(c, 404, 'train-result-not-found')
  })
}

export default routes
