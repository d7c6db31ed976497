/*
 * Checks which tool results become a card in the chat and what data the card gets. Results pass
 * through the same two steps, readToolResult and findCard, so the tables cover the parsing of the
 * text as well as the choice of the card. The first table holds results that give a card, together
 * with the part of its data that matters; the second holds results that look similar but must give
 * none.
 */
import { expect, test } from 'vitest'
import { findCard } from '../messages/cards'
import { readToolResult } from '../process/tool-result'

/** The data that a card gets from the result of a tool; null if there is no card */
const dataOf = (tool: string, result: unknown) =>
  findCard(readToolResult(typeof result === 'string' ? result : JSON.stringify(result)), tool)?.data ?? null

/**
 * The expected data of a job's card. Ids are text here even where a tool sends numbers:
 * `generatedPlanId: 7` is expected as '7'.
 */
const job = (jobId: string, planId: string | null = null, isAnalysis = false) => ({
  jobId,
  planId,
  isAnalysis,
})
const session = { trainSetId: 7, date: '2024-03-05', weekday: '周二', name: '节奏跑' }
/**
 * The blank second cue has to be dropped, so the card is expected to show only one.
 */
const move = { kind: 'strength_move', matched: 'found', moveKey: 'squat', name: '深蹲', cues: ['慢', ' '] }
/**
 * A draft that is complete as it stands. `more` overrides fields of the inner session only, so a
 * case that needs another draftId has to spread the result and replace it there.
 */
const strength = (more: object = {}) => ({
  draftId: '0f8fad5b-d9cb-469f-a165-70867728950e',
  date: '2024-03-05',
  strengthSession: {
    date: '2024-03-05',
    title: '下肢',
    kind: 'STRENGTH',
    durationMin: 45,
    rpe: 7,
    exercises: [{ name: '深蹲', sets: [{ weightKg: 60, reps: 8 }] }],
    ...more,
  },
})
/**
 * A job id in the form that the chart card accepts. The second table uses the same id with capital
 * letters, which is refused.
 */
const chart = { kind: 'training_visualization_pending', jobId: '0123456789abcdef' }

// Several rows mix good and bad items to show that a bad one is dropped without losing the card: a
// trainSetId sent as text, a date such as 'soon', an effort of 11 or a draftId that is no UUID.
// Others follow a conversion: 45 minutes become 2700 seconds, '13:05' becomes 13 × 60 + 5 = 785
// seconds, laps 4, 5 and 6 become '4–6', and a factor of 1.02 becomes '+2.0%'.
test.each<[string, unknown, object]>([
  [
    'draftSingleSession',
    { status: 'draft', planId: ' 42 ' },
    { jobId: null, planId: '42', isAnalysis: false },
  ],
  ['generateTrainingPlan', { status: 'draft', generatedPlanId: 7, jobId: 'a1' }, job('a1', '7')],
  ['startTrainingAnalysis', { id: 'a2' }, job('a2', null, true)],
  ['someNewTool', { jobType: 'PLAN_ADJUST_V2', jobId: 'a3' }, job('a3')],
  [
    'proposeScheduleRemoval',
    { status: 'draft', items: [session, { ...session, trainSetId: '12' }, { proposalId: 9, date: 'soon' }] },
    { source: 'proposal', items: [{ trainSetId: 7, day: '3/5 周二', name: '节奏跑', about: '' }] },
  ],
  [
    'applyGeneratedPlan',
    { status: 'APPLIED', sameDayOthers: [{ proposalId: 9, date: '2024-03-05', from: '课表', past: true }] },
    { source: 'after-apply', items: [{ proposalId: 9, name: '训练', about: '课表 · 待确认 · 已过去' }] },
  ],
  [
    'proposeManualActivity',
    { status: 'draft', items: [{ draftId: 'a', date: '2024-03-05', distanceKm: 8 }, { draftId: 'b' }] },
    { items: [{ draftId: 'a', activityType: 'OTHER', label: '训练', distanceKm: 8, strength: null }] },
  ],
  [
    'proposeStrengthConditioningActivity',
    { status: 'draft', items: [strength(), strength({ rpe: 11 }), { ...strength(), draftId: 'no-uuid' }] },
    { items: [{ durationSeconds: 2700, strength: { title: '下肢', exercises: [{ name: '深蹲' }] } }] },
  ],
  [
    'proposeLapCorrection',
    {
      correctionId: '7',
      groups: [{ lapNumbers: [4, 5, 6], recordedMeters: 1176, correctedMeters: 1200, factor: 1.02 }],
    },
    { isGrouped: true, rows: [{ label: '4–6', deviation: '+2.0%', paceAfter: '-' }], offTrack: '' },
  ],
  [
    'proposeHeartRateCorrection',
    {
      correctionId: 8,
      windows: [
        { from: '13:05', to: '19:20', heartRate: 'unknown' },
        { from: 1, to: 2 },
      ],
    },
    { windows: [{ fromSecond: 785, toSecond: 1160, heartRate: null }], average: { before: null } },
  ],
  [
    'updateMyInjury',
    { status: 'draft', draftKind: 'injury', draftId: 'd', action: 'UPDATE', injuryId: 5 },
    { action: 'UPDATE', injuryId: 5, changes: { bodySite: '', status: null } },
  ],
  [
    'recordMyInjury',
    {
      status: 'draft',
      draftKind: 'injury',
      draftId: 'd',
      action: 'CREATE',
      changes: { bodySite: '左跟腱', injuryType: 'TENDON', painKinds: ['STIFF', 'ODD'], onset: 'ODD' },
    },
    { changes: { choices: { injuryType: 'TENDON', painKinds: ['STIFF'] } } },
  ],
  [
    'proposeCorosWorkouts',
    {
      status: 'draft-batch',
      items: [{ draftToken: 't', summary: ['热身', ''] }, {}],
      rejected: [{ date: '2024-03-05' }],
    },
    { items: [{ token: 't', name: '训练', summary: ['热身'] }], rejected: '3/5' },
  ],
  [
    'rememberFact',
    { status: 'remembered', text: ' 周三没空 ', factId: '' },
    { text: '周三没空', factId: null },
  ],
  ['saveTrainingGoal', { status: 'saved', goalRef: 'g', text: '破三' }, { action: 'saved', previous: null }],
  ['lookupStrengthMove', { demo: move }, { name: '深蹲', cues: ['慢'], once: 'squat' }],
  ['spawnChartBuilder', chart, { jobId: chart.jobId }],
  ['someNewTool', { jobType: 'PLAN_SKELETON', jobId: 3 }, { jobId: '3', raceDate: null }],
])('there is a card for the result of %s: %j', (tool, result, data) => {
  // Fields that a row doesn't name may have any value, but arrays must match in length. That is
  // what proves that bad items are gone: a leftover second item would fail the test, whereas an
  // extra field of an object would pass unnoticed.
  expect(dataOf(tool, result)).toMatchObject(data)
})

// Each row lacks something that a card depends on. An error outweighs a job id, an empty list of
// other sessions leaves nothing to ask about, and a batch without a usable workout gives no card
// even though a day was rejected. The last row is text that breaks off in the middle; it reaches
// the parser as it is, because dataOf only converts values that aren't strings.
test.each<[string, unknown]>([
  // The first three tools only look something up, or ask about a job that has a card already.
  ['getJobStatus', { jobType: 'plan_generate', jobId: 'a1' }],
  ['getJobResult', { jobType: 'plan_skeleton', jobId: 'a3' }],
  ['spawnDeepAnalysis', { jobType: 'training_analysis', jobId: 'a4' }],
  ['generateTrainingPlan', { error: 'busy', jobId: 'a1' }],
  ['applyGeneratedPlan', { status: 'APPLIED', sameDayOthers: [] }],
  ['lookupStrengthMove', { demo: { ...move, matched: 'none' } }],
  ['spawnChartBuilder', { ...chart, jobId: '0123456789ABCDEF' }],
  ['getWeather', { status: 'fine' }],
  ['saveTrainingGoal', { status: 'updated', goalRef: 'g', text: '破三' }],
  ['recordMyInjury', { status: 'draft', draftKind: 'injury', draftId: 'd', action: 'CREATE', changes: {} }],
  ['proposeCorosWorkouts', { status: 'draft-batch', items: [{}], rejected: [{ date: '2024-03-05' }] }],
  ['proposeScheduleRemoval', '{"status":"draft","items":['],
])('there is no card for the result of %s: %j', (tool, result) => {
  // Broken or unknown results must also get here without throwing, since an exception would fail
  // the test as well.
  expect(dataOf(tool, result)).toBeNull()
})
