/*
 * Holds the fixed wording and numbers for each kind of key session, looked up by `KeySessionKind`.
 * `asKeySession` takes a kind's texts from here, picks one of its reasons by the week number and
 * puts the runner's figures into the placeholders. In lighter weeks, except for tests, a text from
 * `LIGHTER_WEEK_REASONS` takes the place of that reason. Sample cases are attached only if the
 * request wants them, and a race part only if the aim has a distance.
 */
import type { WorkDose } from './aims.ts'

/** The key sessions, in the coach's words */

interface KeyKind {
  /**
   * Becomes the purpose of both the design and the session. The plan notes leave out the
   * kilometres of sessions whose purpose is exactly 比赛, so a kind with that word alone would
   * vanish from their totals; 比赛配速跑 still counts.
   */
  purpose: string
  /** As shares of the threshold pace; missing for race pace, hills and tests */
  pace?: [fast: number, slow: number]
  /**
   * Absent for `race`, `long`, `longRace` and `test`, so code that reads it must handle undefined.
   */
  dose?: WorkDose
  /** The jog between repetitions; by default as long as the repetition */
  jogKm?: number
  focus: string
  /**
   * Like `expected` and `invalidation`, this is left out of the session when the request's
   * reasoning effort is `none`; `focus` stays.
   */
  stimulus: string
  expected: string
  invalidation: string
  /** With placeholders for the runner's own figures */
  reasons: string[]
}
/**
 * These names are also the endings of design ids, and `asKeySession` counts earlier sessions of a
 * kind by that ending. A new name such as `hilly-long` would therefore be counted as `long` too.
 */
export type KeySessionKind =
  | 'fartlek'
  | 'hills'
  | 'threshold'
  | 'vo2'
  | 'reps'
  | 'race'
  | 'long'
  | 'longRace'
  | 'test'

/**
 * Pace shares apply to seconds per kilometre, so more than 1 is slower: with a threshold of 240
 * s/km, `threshold` runs at about 241 to 247 and `vo2` at 221 to 228. Each kind needs at least one
 * reason, because the index is the week number modulo their count: week 4 takes index 1 of the
 * three for `threshold`. Placeholders must be among the figures that `asKeySession` fills in.
 */
export const KEY_SESSION_KINDS: Record<KeySessionKind, KeyKind> = {
  fartlek: {
    purpose: '变速跑',
    pace: [1.02, 1.07],
    dose: [[1, 2, 3], 0.09, 7],
    jogKm: 0.2,
    focus: '快慢切换时身体放松，快段不憋气',
    stimulus: '有氧能力，快慢切换更轻松',
    expected: '最后一组和第一组一样快，跑完还能聊天',
    invalidation: '快段要咬牙才跟得上，就改成轻松跑',
    reasons: [
      '现在还不急着上硬课：{work}快慢交替，先让腿熟悉 {pace} 这个速度。',
      '快段一共 {workKm}，比你 {threshold} 的阈值配速松一口气，练的是快慢切换不慌，第二天照样能跑。',
    ],
  },
  hills: {
    purpose: '上坡跑',
    dose: [[0.75, 1, 1.25], 0.035, 2],
    focus: '抬膝、蹬伸、上身不前趴，按体感用力',
    stimulus: '蹬地的力量和跑姿',
    expected: '每一趟用时差不多，到坡顶还站得直',
    invalidation: '跟腱或小腿发紧，就改平路轻松跑',
    reasons: [
      '拿 {workKm}来跑上坡，练的是蹬地的力量，落地冲击却比平地冲刺小。',
      '坡道逼你抬腿蹬伸，{work}跑扎实了，回到平路守 {threshold} 的阈值配速会更省力。',
    ],
  },
  threshold: {
    purpose: '阈值间歇',
    pace: [1.005, 1.03],
    dose: [[5, 8, 12], 0.12, 12],
    jogKm: 0.2,
    focus: '呼吸有节奏，说得出短句，从头稳到尾',
    stimulus: '乳酸阈值：同样的配速更省力',
    expected: '各组相差不到 3 秒，收尾时还能再跑一组',
    invalidation: '第二组就掉速 5 秒以上，剩下的改轻松跑',
    reasons: [
      '你的阈值配速是 {threshold}，{work}压在 {pace}，刚好在稳得住的那条线上，练的是同样的速度更省力。',
      '只有 {workKm}跑到 {pace}，量不大，却最能把你 {threshold} 的阈值往前推。',
      '{aim}要靠稳：{work}都守在 {pace}，快过 {threshold} 就成了另一种课，反而练不到点上。',
    ],
  },
  vo2: {
    purpose: '最大摄氧量间歇',
    pace: [0.92, 0.95],
    dose: [[2.5, 3.5, 4.5], 0.08, 8],
    jogKm: 0.4,
    focus: '前两组收着，最后一组不慢于第一组',
    stimulus: '最大摄氧量：心肺能送多少氧',
    expected: '后半段喘得厉害，但步子不散',
    invalidation: '连着两组掉出配速区间，就停下来慢跑回去',
    reasons: [
      '{work}跑到 {pace}，比你 {threshold} 的阈值再快一档，把心肺的上限顶高，平时的配速就显得轻松。',
      '快跑一共 {workKm}，够刺激心肺，又不耽误后面的长距离。',
    ],
  },
  reps: {
    purpose: '重复跑',
    pace: [0.83, 0.88],
    dose: [[0.7, 1, 1.4], 0.045, 4],
    focus: '快而不紧，歇够了再起跑',
    stimulus: '跑姿和速度储备',
    expected: '每一组都一样快，落地越来越轻',
    invalidation: '大腿后侧发紧就收，不硬拼最后几组',
    reasons: [
      '{work}跑到 {pace}，比你 {threshold} 的阈值快出一大截，练的是快起来还放松。',
      '挑 {workKm}跑快，组间歇够，把步子跑开，速度才有富余。',
    ],
  },
  race: {
    purpose: '比赛配速跑',
    jogKm: 0.4,
    focus: '不看表也能跑准配速，前半程不抢',
    stimulus: '比赛配速下更省力',
    expected: '配速自己就到了，最后一组最从容',
    invalidation: '前两组就守不住，说明目标定快了，先按慢的一头跑',
    reasons: [
      '按你 {threshold} 的阈值，{aim}大约能跑 {racePace}，{work}就照这个配速，让腿先记住。',
      '{workKm}都跑在 {pace}：比赛当天头几公里最容易抢，现在就把这个速度跑成习惯。',
    ],
  },
  long: {
    purpose: '长距离',
    pace: [1.17, 1.28],
    focus: '全程能聊天，按时喝水，后半程不掉',
    stimulus: '耐力：跑得更久，更会用脂肪供能',
    expected: '最后 3 公里和头 3 公里一样快',
    invalidation: '跑姿散了或有刺痛，就近结束，走回去',
    reasons: [
      '这次 {work}，配速放在 {pace}，练的是跑得久，不是跑得快。',
      '{aim}少不了耐力：{work}用 {pace} 慢慢跑完，比快跑一半更有用。',
      '这周最要紧的是这 {work}：慢慢跑完它，其余几天都可以放轻松。',
    ],
  },
  longRace: {
    purpose: '长距离带比赛配速',
    focus: '前面跑得越老实，后面越跑得出来',
    stimulus: '腿累了还守得住比赛配速',
    expected: '提到比赛配速时不用使劲，收尾还有余力',
    invalidation: '配速段心率压不住，就退回有氧配速跑完',
    reasons: [
      '先按有氧跑，再把后面的 {workKm}提到 {pace}：腿已经累了还跑得出这个配速，{aim}的后半程就有底。',
      '距离够了，这次把 {workKm}放到 {pace}，顺便试一遍比赛当天的补给。',
    ],
  },
  test: {
    purpose: '自测',
    focus: '第 1 公里收着，之后一公里比一公里快',
    stimulus: '看看这几周练出了多少',
    expected: '冲线时刚好用完力气',
    invalidation: '没睡好或身上有痛，就推迟两天再测',
    reasons: ['按你 {threshold} 的阈值，{work}现在大约能跑 {pace}，全力跑一次，下一份计划就按新成绩定配速。'],
  },
}

/**
 * The reasons in lighter weeks and before races, when a session only keeps what was gained: first for long runs, then
 * for repetitions
 */
export const LIGHTER_WEEK_REASONS: Record<'light' | 'taper', string[]> = {
  light: [
    '这周只跑 {work}，腿缓过来，下周才加得上去。',
    '这周收着练：{work}，配速还是 {pace}，身体记得住，又不添累。',
  ],
  taper: [
    '离比赛近了，长距离收到 {work}，用 {pace} 跑完应该意犹未尽。',
    '离比赛近了，{work}只为把 {pace} 的感觉留在腿上，跑完离累还远才对。',
  ],
}

/** A few sample cases */
export const REFERENCE_CASES: Partial<Record<KeySessionKind, [headline: string, event: string]>> = {
  threshold: ['阈值间歇从 1 公里一组加到 3 公里一组', '10 公里'],
  vo2: ['间歇的每一组都跑成同一个成绩', '5 公里'],
  longRace: ['长距离的最后三分之一跑比赛配速', '全程马拉松'],
}
/**
 * The id depends on the kind alone, so sessions of the same kind share one case.
 */
export const referenceCaseOf = (kind: KeySessionKind, [headline, event]: [string, string]) => ({
  caseId: `case-${kind}`,
  visibilityTier: 'anonymous',
  displayName: null,
  athleteBadge: '国家二级',
  headline,
  event,
})

export type ReferenceCase = ReturnType<typeof referenceCaseOf>
/** The parts of a race. `offset`: seconds per kilometre slower than the target pace; they even out over the race. */
export const RACE_PARTS: [id: string, label: string, share: number, offset: number, demand: string][] = [
  ['start', '起跑收住', 0.12, 3, '比目标慢一点，让别人先走'],
  ['cruise', '匀速巡航', 0.5, 0, '配速稳住，按时喝水补给'],
  ['hold', '最难的一段', 0.26, 0, '步频不掉，只想下一公里'],
  ['finish', '收尾', 0.12, -3, '还有多少给多少'],
]
/**
 * The values must match ids in `RACE_PARTS`. They are typed as plain strings, so the compiler
 * won't notice a renamed part. Kinds that aren't listed get no `raceSegment`.
 */
export const TRAINED_RACE_PART: Partial<Record<KeySessionKind, string>> = {
  race: 'cruise',
  threshold: 'cruise',
  vo2: 'finish',
  longRace: 'hold',
}
