/*
 * Holds fixed sample data for the coach's cards and one plan draft. Small builders make the
 * questions, tool results and rows; `asks` and `handed` turn them into tool results with JSON
 * text, and `sampleTurn` places these in a conversation. Nothing is requested, so the samples look
 * the same each time.
 */
import { newMessage } from '@/coach/conversation/records'
import type { ChatMessage, FormAnswer } from '@/lib/api/coach'
import { sampleTurn } from './coach-turns'

/** Short conversations that show the coach's cards */

const single = (id: string, label: string, options: Record<string, string>, more: object = {}) => ({
  id,
  label,
  type: 'SINGLE',
  options: Object.entries(options).map(([option, text]) => ({ id: option, label: text })),
  ...more,
})
/**
 * `card` is spread last, so it could override the status or the id. The id 'card' is the one that
 * `answerOf` refers to.
 */
const asks = (card: object) => [
  { name: 'askAthlete', result: JSON.stringify({ status: 'asked', cardId: 'card', ...card }) },
]

/**
 * The question id 'read' and the option 'yes' are used again by the answered sample, so they have
 * to change together.
 */
const CONSENT = {
  kind: 'CONFIRM',
  purpose: 'READ_TRAINING',
  questions: [
    single('read', '结合你的训练记录看，会说得准一些。可以看吗？', { yes: '可以看', no: '先不用' }),
  ],
  footnote: '只用在这段对话里。',
}
const CHOICE = {
  kind: 'CHOICE',
  questions: [
    single('run', '明天想怎么跑？', {
      easy: '轻松跑 5:15–5:40',
      tempo: '节奏跑 4:10–4:18',
      rest: '歇一天',
      more: '先把这周剩下的课看一遍再说',
    }),
  ],
}
/**
 * One question of each kind: a scale, a multiple choice and free text. The second comes from
 * `single`, whose type 'SINGLE' is replaced by 'MULTI' because `more` is spread last.
 */
const FORM = {
  kind: 'FORM',
  title: '养伤这一周',
  questions: [
    {
      id: 'pain',
      type: 'SCALE',
      label: '今天走路疼几分？',
      min: 0,
      max: 10,
      minLabel: '不疼',
      maxLabel: '走不了',
    },
    single(
      'can',
      '现在做什么不疼？',
      { walk: '快走', bike: '骑车', swim: '游泳', jog: '慢跑' },
      { type: 'MULTI', allowOther: true },
    ),
    { id: 'since', type: 'TEXT', label: '从哪天开始疼的？' },
  ],
}

/**
 * Fields that aren't given stay null, as only one of them fits a kind of question. `{ optionIds:
 * ['yes'] }` leaves `other`, `value` and `text` null.
 */
const answerOf = (given: Partial<FormAnswer['answers'][number]>): FormAnswer => ({
  cardId: 'card',
  kind: null,
  purpose: null,
  answers: [{ questionId: 'read', optionIds: null, other: null, value: null, text: null, ...given }],
})
/**
 * The id is made from the text, so two answers with the same text in one conversation would clash.
 */
const answered = (text: string, given: Partial<FormAnswer['answers'][number]>) =>
  newMessage('user', text, { id: `answered-${text}`, formAnswer: answerOf(given) })

/**
 * Makes one entry per result, all under the same tool name: the two moves become two
 * `lookupStrengthMove` entries.
 */
const handed = (name: string, ...results: object[]) =>
  results.map((result) => ({ name, result: JSON.stringify(result) }))
const move = (moveKey: string, name: string, bodyPart: string, ...cues: string[]) => ({
  demo: { kind: 'strength_move', matched: 'found', moveKey, name, equipment: '徒手', bodyPart, cues },
})
const planned = (trainSetId: number, day: number, name: string, amount: string) => ({
  trainSetId,
  date: `2026-03-0${day}`,
  weekday: `周${'日一二三四五六'[day % 7]}`,
  name,
  amount,
})

/**
 * The day must have one digit, because a zero is put in front: 4 becomes '2026-03-04'. It also
 * makes the draft's id, so rows on one card need different days.
 */
const reported = (day: number, label: string) => ({
  draftId: `kit-${day}`,
  date: `2026-03-0${day}`,
  activityType: 'RUN',
  label,
})
/**
 * The paces are typed in, not calculated, and have to fit a corrected length of 1000 metres. A lap
 * of 1031 metres at 3:46 took about 233 seconds, which is 3:53 over 1000.
 */
const lap = (number: number, recordedMeters: number, originalPace: string, correctedPace: string) => ({
  lap: number,
  recordedMeters,
  correctedMeters: 1000,
  originalPace,
  correctedPace,
})

/**
 * The keys are the samples' names. Where the runner has reacted, the card's turn comes first and a
 * user message follows: one with a `formAnswer`, the other with plain text only, which leaves the
 * form unanswered. Numbers within a card agree and should be changed together: the heart rate
 * window from 13:05 to 19:20 is 6.25 minutes, and the laps of 1031, 1028 and 1058 metres are 117
 * more than the planned 3000, hence `deltaMeters` of -117.
 */
export const CARD_MESSAGES: Record<string, ChatMessage[]> = {
  可以看吗: sampleTurn('昨天练得怎么样？', '先问一句。', {}, asks(CONSENT)),
  选一个: sampleTurn('明天练什么？', '看你想怎么过这一天。', {}, asks(CHOICE)),
  几个问题: sampleTurn('帮我排一周', '先不排强度，问你三件事。', {}, asks(FORM)),
  答过了: [
    ...sampleTurn('昨天练得怎么样？', '先问一句。', {}, asks(CONSENT)),
    answered('可以看', { optionIds: ['yes'] }),
  ],
  说了别的: [
    ...sampleTurn('帮我排一周', '先不排强度，问你三件事。', {}, asks(FORM)),
    newMessage('user', '算了，先歇两天', { id: 'else' }),
  ],
  动作: sampleTurn(
    '力量怎么练？',
    '一周两次，两个动作就够。',
    {},
    handed(
      'lookupStrengthMove',
      move('bodyweight-squat', '深蹲', '大腿、臀', '脚与肩同宽，脚尖略朝外', '臀往后坐，膝盖跟着脚尖走'),
      move('calf-raise', '提踵', '小腿', '前脚掌踩实，慢慢踮到顶'),
    ),
  ),
  要删的课: sampleTurn(
    '这两天出差，课都拿掉',
    '拿掉这两堂，别的不动。',
    {},
    handed('proposeScheduleRemoval', {
      status: 'draft',
      items: [planned(1, 5, '节奏跑', '12 公里'), planned(2, 7, '长距离', '26 公里')],
    }),
  ),
  补记: sampleTurn(
    '补两次没带表的',
    '照你说的写成草稿了。',
    {},
    handed('proposeManualActivity', {
      status: 'draft',
      items: [
        { ...reported(4, '有氧跑'), startTime: '07:00', distanceKm: 8, durationSeconds: 2640 },
        { ...reported(5, '跑步机'), distanceKm: 5, durationSeconds: 1800, distanceEstimated: true },
      ],
    }),
  ),
  修正心率: sampleTurn(
    '心率不对',
    '是有一段不像真的。',
    {},
    handed('proposeHeartRateCorrection', {
      correctionId: 1,
      windows: [{ from: '13:05', to: '19:20', heartRate: 180, stepRate: 180, referenceHeartRate: 149 }],
      excludedMinutes: 6.25,
      avgBpm: { before: 157, after: 152 },
      maxBpm: { before: 184, after: 166 },
    }),
  ),
  校正圈距: sampleTurn(
    '圈距不对',
    '手表把圈量短了。',
    {},
    handed('proposeLapCorrection', {
      correctionId: 2,
      plan: '3 × 1000 米',
      correctableLapCount: 3,
      deltaMeters: -117,
      warningLapNumbers: [3],
      laps: [lap(1, 1031, '3:46', '3:53'), lap(2, 1028, '3:46', '3:52'), lap(3, 1058, '3:35', '3:47')],
    }),
  ),
  回复队员: sampleTurn(
    '跟小周说一声收到',
    '写好了，你点了才发。',
    {},
    handed('respondToTeamMemberInjury', {
      status: 'draft',
      draftKind: 'injury',
      draftId: 'kit',
      action: 'MEMBER_RESPOND',
      respond: 'STATUS',
      injuryId: 1,
      memberName: '小周',
      changes: { status: 'NORMAL' },
      current: { bodySite: '右膝', status: 'REDUCED' },
    }),
  ),
  记住的: sampleTurn('周三晚上我只有 50 分钟', '记下了。', {}, [
    ...handed('rememberFact', { status: 'remembered', text: '周三晚上只有 50 分钟' }),
    ...handed('suggestMemory', { status: 'suggested', suggestionId: 'kit', text: '不爱在跑步机上跑' }),
    ...handed('suggestCoachNote', {
      status: 'suggested',
      suggestionId: 'kit',
      text: '长距离最后 8 公里跑马拉松配速，连着两公里慢于 4:35 就改回轻松跑。',
    }),
  ]),
  还在画: sampleTurn(
    '画张图看看',
    '图在画，先说结论：没有掉速。',
    {},
    handed('spawnChartBuilder', { kind: 'training_visualization_pending', jobId: '0123456789abcdef' }),
  ),
}

/**
 * A single segment covers the whole distance, so the segments add up to the session's total.
 */
const session = (purpose: string, zone: string, distanceKm: number) => ({
  activityType: 'RUN',
  purpose,
  distanceKm,
  segments: [{ zone, distanceKm }],
})
/**
 * Covers the different kinds of day: with a session, marked as rest without `sessions`, and absent
 * altogether, such as 5 March. 2 March is a Monday, so the entry of 10 March falls into a second
 * week: 44 km in the first, 12 km in the second.
 */
export const PLAN_DRAFT = {
  id: 1,
  planResultJson: {
    planStructured: {
      days: [
        { date: '2026-03-02', sessions: [session('恢复跑', 'Z1', 8)] },
        { date: '2026-03-03', sessions: [session('节奏跑', 'Z3', 12)] },
        { date: '2026-03-04', isRestDay: true },
        { date: '2026-03-08', sessions: [session('长距离', 'Z2', 24)] },
        { date: '2026-03-10', sessions: [session('有氧跑', 'Z2', 12)] },
      ],
    },
  },
}
