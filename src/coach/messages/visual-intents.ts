/** A kind of question that a picture answers better than words; `asks` recognises it. */
export interface VisualIntent {
  /**
   * `visualIntentOf` compares this with `session_anatomy` to leave out sessions still ahead, so
   * renaming that row alone would end the exception.
   */
  id: string
  /** Sent after 画张图看看： */
  question: string
  /**
   * A briefer wording of `question`. It isn't part of the prompt, so changing it doesn't affect
   * what is sent.
   */
  short: string
  /**
   * Tested anywhere in the question, with gaps such as `.{0,8}` limiting how far apart two words
   * may be. Patterns overlap, so order decides: 今天的课恢复得怎么样 fits both `readiness` and
   * `session_anatomy`, and gets the former because its row comes first. Don't add the `g` flag:
   * `test` would then start from where the previous match ended.
   */
  asks: RegExp
}

/** The first that fits counts. */
const VISUAL_INTENTS: readonly VisualIntent[] = [
  {
    id: 'race_debrief',
    question: '这场比赛跑得怎么样、从哪公里开始掉',
    short: '比赛从哪公里开始掉',
    asks: /比赛.{0,8}(怎么样|复盘|跑得|为什么|掉)|赛后.{0,4}复盘|(半马|全马|马拉松|10公里赛|5公里赛).{0,8}(跑得|复盘|怎么样)/,
  },
  {
    id: 'team_session',
    question: '团课里和队友比练得怎么样',
    short: '团课里和队友比',
    asks: /(团课|跑团|队里|队友).{0,8}(比|排第|怎么样|练得)|和队友比/,
  },
  {
    id: 'year_review',
    question: '今年跑了多少、年度总结',
    short: '今年的跑步回顾',
    asks: /今年.{0,4}(跑了|总结|回顾)|年度.{0,2}(总结|回顾)|这一年/,
  },
  {
    id: 'ghost_race',
    question: '和同一条路的上次比快了还是慢了',
    short: '和上次同一条路比',
    asks: /[和跟比](上次|上一次|之前|以前).{0,8}[比快慢]|同一条路|影子|跑赢.{0,4}(上次|自己)|路线.{0,6}(哪|吃力)|哪一段.{0,4}(最|吃力|累)/,
  },
  {
    id: 'readiness',
    question: '今天恢复得怎么样、能不能上强度',
    short: '今天能不能上强度',
    asks: /恢复得?.{0,4}(怎么样|好不好|如何)|今天.{0,4}(状态|能不能|适合)|身体状态|睡眠|HRV|静息心率|能不能上强度/,
  },
  {
    id: 'form_forecast',
    question: '是不是练多了、比赛前该怎么减量',
    short: '是不是练多了、怎么减量',
    asks: /急慢比|负荷|ACWR|acwr|加量.{0,4}[太猛快]|受伤风险|练多了|练太多|疲劳|过度训练|减量|备赛.{0,6}(阶段|周期)|哪个阶段|比赛日.{0,4}状态/,
  },
  {
    id: 'session_anatomy',
    question: '这一堂课练得怎么样',
    short: '这堂课练得怎么样',
    asks: /这节课|那节课|今天的课|昨天的课|这堂课|(最近|上|这|那)一?[次节堂].{0,4}(课|训练|强度课|间歇|节奏跑|重复跑|冲刺)|(分析|看看|复盘|可视化).{0,6}(这次|那次|最近一次|上一次)|(计划|课表).{0,6}(实际|完成)|哪组.{0,4}[快慢掉]|每公里|分段配速|前快后慢|负分割|掉速|配速.{0,4}不?稳|组间|心率.{0,6}(降不下来|恢复|越跑越高|越来越高|往上|偏高)|体感.{0,4}累/,
  },
  {
    id: 'climbing',
    question: '爬坡和下坡能力怎么样',
    short: '爬坡能力怎么样',
    asks: /爬坡|上坡|下坡|坡度|坡道|爬升|海拔/,
  },
  {
    id: 'aerobic_decoupling',
    question: '有氧耐力有没有进步',
    short: '有氧有没有进步',
    asks: /有氧.{0,4}(进步|提升|能力|基础)|心率[漂飘]|后半程.{0,6}(心率|吃力|累)|越跑越(累|吃力)|同.{0,2}配速.{0,6}心率/,
  },
  {
    id: 'capability_curve',
    question: '现在能跑多快、目标够不够得着',
    short: '现在能跑多快',
    asks: /能跑多快|成绩预测|预测.{0,4}(成绩|完赛)|目标.{0,6}(够|能不能|实现)|配速.{0,4}(变快|提升|进步)|跑得.{0,2}更快|(是不是|有没有).{0,4}(进步|变强)|PB|个人最好/,
  },
  {
    id: 'training_portrait',
    question: '训练结构均不均衡、缺什么课',
    short: '训练缺什么课',
    asks: /练得.{0,2}(勤|均衡|全面)|缺.{0,4}(什么课|哪类课)|训练(结构|组成|构成|分布)|跑量|周量|练了多少|断练|连续.{0,4}[练跑]/,
  },
]

/**
 * Both the start of a prompt and the sign by which `visualIntentOf` knows one. It is looked for
 * anywhere, so a runner who types it also gets null.
 */
const ASKS_FOR_PICTURE = '画张图看看'
/** There is nothing to draw of a session that is still ahead. */
const isAboutFuture = (question: string) => /还没跑|计划草案/.test(question)

/** Null if none fits. A question that `visualIntentPrompt` made needs no other picture. */
export const visualIntentOf = (question: string): VisualIntent | null =>
  question.includes(ASKS_FOR_PICTURE)
    ? null
    : (VISUAL_INTENTS.find(
        ({ id, asks }) => asks.test(question) && !(id === 'session_anatomy' && isAboutFuture(question)),
      ) ?? null)

/**
 * For `climbing` this gives 画张图看看：爬坡和下坡能力怎么样. The question alone would fit the same intent again;
 * the words in front prevent that.
 */
export const visualIntentPrompt = ({ question }: VisualIntent) => `${ASKS_FOR_PICTURE}：${question}`
