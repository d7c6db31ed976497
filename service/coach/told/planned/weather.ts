/*
 * Answers whether a session should go ahead in bad weather. The question must both ask about going
 * and name some weather; that weather becomes a limit on what may be run outside plus a line of
 * care. The planned session, where one is meant, then decides the wording: a run of one's own is
 * cut or moved by its load and by an injury, while a team session is answered by whether the asker
 * looks after a team. Null leaves the question unanswered here.
 */
import { bodySituations, injuryFigures } from '../../../figures/body.ts'
import type { Glance } from '../../../figures/glance.ts'
import { type Due, isHard, isOfTeam } from '../../../figures/plan.ts'
import { looksAfter, teamsOf } from '../../../teams/teams.ts'
import { spaced } from '../../../figures/words.ts'
import { dueOfDay } from './in-words.ts'
import { runMeant } from './meant.ts'
import { read } from './times.ts'

/** Snow, storms, frost on the day of a session: whether it is safe comes before what stands there. */

/** What may still be run outside */
type Leaves =
  | 'nothing'
  /** An easy run, and no long one */
  | 'short'
  /** All but what is fast */
  | 'easy'

interface Weather {
  leaves: Leaves
  care: string
}

const COLDEST = 15
const COLD = 8
/**
 * Degrees are compared without their sign, so a larger number is colder: 零下7度 gives null, 零下10度
 * leaves a short run, 零下15度 leaves nothing.
 */
function frost(question: string): Weather | null {
  const [, degrees] = /(?:零下|-|负)(\d{1,2})(?!\d)/.exec(question) ?? []
  if (!degrees || Number(degrees) < COLD) return null
  return Number(degrees) >= COLDEST
    ? { leaves: 'nothing', care: '零下 15 度往下，喘进去的冷气伤气管，脸和手也容易冻伤。' }
    : { leaves: 'short', care: '挪到中午跑，捂住脸和手，头一公里跑得很慢。' }
}

/**
 * The first match wins, so order matters: 大雨 must meet the heavy rain row before the bare 雨 at the
 * end, and 冻雨 counts as ice.
 */
const KINDS: [named: RegExp, weather: Weather][] = [
  [
    /打雷|雷[雨暴阵]|闪电|台风|冰雹/,
    { leaves: 'nothing', care: '雷和刮下来的东西躲不开，别等到了地方再看。' },
  ],
  [
    /暴雨|大雨|雨(太|很|特别|下得?)?大/,
    { leaves: 'nothing', care: '积水下面看不见坑和井盖，车也看不见你。' },
  ],
  [
    /雪|结冰|冻雨|冰面|路.{0,3}(滑|冻)/,
    { leaves: 'short', care: '雪和薄冰上跑快最容易摔，只挑扫干净的路，步子小一点。' },
  ],
  [
    /大风|刮风|风(太|很|特别|这么)?大|[六七八九6-9]级/,
    { leaves: 'easy', care: '顶着风别看配速，绕开大树和广告牌；八级以上就别出门。' },
  ],
  [/雨/, { leaves: 'easy', care: '拐弯、井盖和斑马线上放慢，打雷就别出门。' }],
]
/**
 * Frost too mild to matter falls through to the kinds, so 零下5度下雪 is answered as snow.
 */
const weatherIn = (question: string): Weather | null =>
  frost(question) ?? KINDS.find(([named]) => named.test(question))?.[1] ?? null

const ASKS_TO_GO =
  /([跑练去上办开做])不\1|[跑练去上办开搞做](步|课|团课|间歇|长距离)?[吗么不]|(能|可以).{0,4}[跑练]|怎么办|[要用]不[要用]|照常|照旧|取消|呢[？?]*$/

const LONG_KM = 16
/**
 * Does not look at 'nothing', which ofOwn has already answered before it asks.
 */
const isTooMuch = ({ session }: Due, leaves: Leaves) =>
  isHard(session) || (leaves === 'short' && session.km >= LONG_KM)

function ofOwn(glance: Glance, due: Due, { leaves, care }: Weather): string[] {
  const whole = dueOfDay(due, glance)
  const isSore = bodySituations.injured(glance)
  const sore = isSore ? [`${injuryFigures(glance).site}还没好，疼过 3 分就停。`] : ['少跑的不用补。']
  if (leaves === 'nothing')
    return [`别在外面跑，${whole}${isSore ? '就歇了' : '换跑步机，或者就歇'}，不用补。`, care]
  if (isTooMuch(due, leaves)) return [`照原样不行，${whole}换成慢跑半小时，路不好就在室内。`, care, ...sore]
  // An easy session stays, so the sentence about not making up what was cut is dropped; a sore
  // spot is still mentioned.
  return [
    `能跑，${whole}慢慢跑${isSore ? '一半' : ''}，路不好就在室内。`,
    care,
    ...sore.slice(0, isSore ? 1 : 0),
  ]
}

/** Who leads decides; who comes along looks what was decided. */
function ofTeam({ world, userId }: Glance, whole: string, isHardOne: boolean, { leaves, care }: Weather) {
  const isLeader = teamsOf(world, userId).some((team) => looksAfter(team, userId))
  if (isLeader)
    return [
      leaves === 'nothing'
        ? `不练，${whole}取消或者改天。`
        : isHardOne
          ? `快的不练，${whole}改成慢跑，路滑就取消。`
          : `能练，${whole}慢慢跑，路滑或者打雷就取消。`,
      care,
      '[做：出发前三小时在队里说一声]，再打开那堂课点「编辑」。',
    ]
  return [
    leaves === 'nothing' ? `别去，${whole}照开也先歇。` : `看路再定，${whole}照开的话，你只慢跑。`,
    care,
    '[做：出门前看一眼队里的通知]，这种天多半会改。',
  ]
}

/**
 * The checks run from broad to narrow. A race gives null before the team is looked at, and so does
 * a session of one's own that is no run. With no session found, words such as 团课 in the question
 * still get the team answer, taken as not hard.
 */
function toldOf(glance: Glance): string[] | null {
  const { question } = glance
  const weather = ASKS_TO_GO.test(question) ? weatherIn(question) : null
  if (!weather || bodySituations.stopped(glance)) return null
  const { periods, kind } = read(glance)
  const due = periods.length || kind ? runMeant(glance) : undefined
  if (due?.session.isRace) return null
  if (due && !isOfTeam(due)) return due.session.isRun ? ofOwn(glance, due, weather) : null
  if (due) return ofTeam(glance, dueOfDay(due, glance), isHard(due.session), weather)
  return /团课|团练|跑团|队里|团里/.test(question) ? ofTeam(glance, '团课', false, weather) : null
}

/** 周三要是下雪还练不练; null where no weather or no session is named */
export const inWeatherTold = (glance: Glance): string[] | null => toldOf(glance)?.map(spaced) ?? null
