/*
 * Corrects the turn learned from a question's wording by what else the question names: its times,
 * distance, kind of training, measure and limits. turnOf widens the parsed question with its first
 * time and whether two times stand beside one another, then walks RULES from the top and takes the
 * turn of the first rule whose conditions all hold. The result isn't put through the rules again,
 * so a rule sees only the turn that was learned and never one that another rule gave. Order
 * therefore carries meaning: a narrow rule has to stand above a wider one that would catch the
 * same question. Where no rule fits, the learned turn stands.
 */
import { lengthOf, type Period } from '../../figures/periods.ts'
import { DAYS_IN, MEANS_LAST, type FigureAsked, type Turn } from './figure-asked.ts'
import { isMark } from './figure-parts.ts'
import { OF_WEEKS } from './figure-wording.ts'

/** What is to be done with the figures: what was learned, mended by what else a question names */

/** 半马比全马, 10 公里和 5 公里 */
const TWO_DISTANCES =
  /(?<![前后上下])(半马|全马|\d+公里)(PB|的?配速)?[比跟和与](半马|全马|\d+公里).*(快|慢|差|哪个.*[好强])/i

/**
 * Built afresh in turnOf for each question. span is the first of periods, so it is undefined
 * exactly when periods is empty; a rule that reads span without a check has to make sure of a
 * period first.
 */
interface Question extends FigureAsked {
  /** Its first time */
  span: Period | undefined
  /** Two times, or two runs, beside one another */
  isOfTwo: boolean
}

/**
 * The conditions are joined by "and", and one that is left out holds for any question. A rule with
 * few conditions reaches far, so it belongs below the narrower ones.
 */
interface Rule {
  /** What was learned; any where it says none */
  of?: readonly Turn[]
  /** And what it mustn't be */
  but?: Turn
  /**
   * Tested against the text without its times, so a pattern can't count on finding 去年 or 10 月
   * there; periods and span tell of those. The same pattern object serves every question, so it
   * must not carry the g or y flag, which would keep a position from one test to the next.
   */
  says?: RegExp
  /**
   * A hit here drops the rule even though says fits.
   */
  not?: RegExp
  /**
   * Asked last, once the learned turn and both patterns have passed.
   */
  when?: (question: Question) => boolean
  /**
   * A function is for rules whose answer depends on the question; it is called for the winning
   * rule alone.
   */
  turn: Turn | ((question: Question) => Turn)
}

/**
 * Turns that give amounts. Rules for a part of a run, for sets of repetitions and for two times
 * use this list to catch them together.
 */
const AMOUNTS: readonly Turn[] = ['sum', 'count', 'judge', 'top', 'each']
/**
 * Up to this many kilometres, itself included, a distance can be that of one run. 30 passes the
 * rules that test it, 200 doesn't and stays a volume to be reached.
 */
const MARATHON = 42.195
/** No run is that long. */
const A_WEEKS_KM = 45

/**
 * Either the text says two races, or it names two different distances. The set drops repeats: 全马
 * and 半马 give 2, 半马 said twice gives 1. Where nothing matches, the set is made from null and is
 * empty.
 */
const isOfTwoRaces = ({ text }: Question) =>
  /[两2二]场/.test(text) || new Set(text.match(/(?<![前后上下])半马|全马|\d+公里/g)).size > 1
/**
 * Also true of an empty list, so each rule that uses it asks for two periods as well.
 */
const areDays = ({ periods }: Question) => periods.every(({ of }) => of === 'day')
const isOfReps = ({ kind }: Question) => kind === 'reps'
const isOfRace = ({ kind }: Question) => kind === 'race'
const isOfHeart = ({ measure }: Question) => measure === 'heart'
/**
 * Heart rate and pace are how hard a run was, as against how much was run.
 */
const isOfEffort = ({ measure }: Question) => measure === 'heart' || measure === 'pace'
const namesDistance = ({ km }: Question) => km !== null
const namesNoDistance = ({ km }: Question) => km === null
const isOfOneTime = ({ periods }: Question) => periods.length === 1
/**
 * The length is tested first, which is what makes span certain to be there.
 */
const isOfOneDay = ({ periods, span }: Question) => periods.length === 1 && span!.of === 'day'
/** 2019 年我一个月能跑多少: many of them lie in that time. */
const isOfMany = ({ unit, span }: Question) =>
  unit !== null && unit !== 'day' && (!span || lengthOf(span) > 1.5 * DAYS_IN[unit])

/** The first that fits holds. */
const RULES: readonly Rule[] = [
  // 跑量连续几年涨了
  {
    says: /连[续着]?了?.{0,2}([几两三四五\d]|多少)个?[周月年].{0,6}([涨增升降掉跌]|[多少]了)/,
    turn: 'trend',
  },
  // 今年最拉胯的是哪个月
  {
    of: ['race', 'best', 'most', 'last'],
    says: /最.{1,5}哪一?个?[周月年]|哪一?个?[周月年].{0,5}最/,
    // Races, and questions that name a distance, are passed on to the rules below.
    when: (one) => namesNoDistance(one) && !isOfRace(one),
    turn: 'top',
  },
  // 这个月力量练了多久
  {
    of: ['last', 'when'],
    says: /[跑练骑游]了(多久|多长)/,
    not: MEANS_LAST,
    // 练了多久 over more than a day wants a total. Without a time, or for a single day, the question
    // goes on down the list.
    when: ({ span }) => span !== undefined && span.of !== 'day',
    turn: 'sum',
  },
  // 最近 5 次平均心率
  { of: ['what'], says: /平均/, when: ({ last }) => last !== null, turn: 'each' },
  // 全马跑崩过几次
  { says: /^(?=.*[几多少]+[次场回]).*(崩|撞墙|垮|掉速)/, not: MEANS_LAST, turn: 'count' },
  // 半马前一周我跑了多少 is of that week.
  { of: ['splits'], says: /[马赛][之以]?前的?那?[一两\d]?个?周/, when: isOfRace, turn: 'race' },
  // 越野去年和今年哪次快
  {
    says: /哪一?[次场].*[快好]|[快好].*哪一?[次场]/,
    // With a distance named it is passed over here, so that the later rules for races over a
    // distance can answer with the best of each time.
    when: (one) =>
      one.periods.length === 2 && (isOfRace(one) || one.kind === 'trail') && namesNoDistance(one),
    turn: 'faster',
  },
  // 比赛最多的一年跑了几场
  { says: /比赛.{0,2}最多/, when: ({ span }) => !span, turn: 'top' },
  // 今年打卡了多少天
  {
    of: ['streak'],
    says: /打卡|[跑练]了/,
    not: /连|最[长多久]|不[断停]|没断|坚持/,
    // Counting days needs a time to count them in; without one the question can remain a streak.
    when: ({ span }) => span !== undefined,
    turn: 'count',
  },
  // 我上次跑了多久 is no rest.
  { of: ['rest'], says: /上一?次[跑练]了(多久|多长|多远|多少|几)/, not: /停|歇|休|没/, turn: 'last' },
  // 最近两次长距离配速差多少
  { says: /差/, when: ({ last }) => last === 2, turn: 'faster' },
  // 我第 100 次跑步是哪天
  { says: /第\d{2,}次/, turn: 'first' },
  // 上次比赛我最快那一公里
  {
    says: /最[快慢]的?[那哪]?一?个?公里/,
    // The race has to be pinned down, by words for the last one or by a time. Otherwise the
    // fastest kilometre isn't that of one known race, and the later rule for a km of 1 can make it
    // best.
    when: (one) => isOfRace(one) && (MEANS_LAST.test(one.text) || one.span !== undefined),
    turn: 'splits',
  },
  // 最近一次长跑在哪里跑的
  { of: ['last'], says: /在哪(里|儿)?跑|哪条路/, turn: 'route' },
  // 前天那次和昨天那次心率哪个低
  {
    says: /哪一?[个次天]|谁/,
    // Both times have to be single days; two months fall through to the wider rules for two times.
    when: (one) => one.periods.length === 2 && areDays(one) && isOfHeart(one),
    turn: 'compare',
  },
  // 春马那次 30 公里用了多久
  {
    says: /用了|多久|多长时间|多少时间|几分/,
    // The named distance is a mark within the race and not its length. figureIn relies on this
    // turn: for splits of a race with such a mark it clears km, so the 30 of 春马那次 30 公里 isn't
    // taken for the distance of the race.
    when: (one) => isOfRace(one) && isMark(one.km),
    turn: 'splits',
  },
  // 我这一年断跑过吗
  { of: ['did'], says: /[断停歇]跑?过/, turn: 'rest' },
  // 我最近跑的那次配速
  {
    of: ['race'],
    says: MEANS_LAST,
    not: /成绩|赛|PB/i,
    // Learned as a race, yet with no kind, no distance and no word of a result, it is simply the
    // last run.
    when: (one) => !one.kind && namesNoDistance(one),
    turn: 'last',
  },
  // 我周中一般哪几天跑
  { says: /(一般|平时|通常|习惯)都?(哪几天|周几)[跑练]/, turn: 'top' },
  // 环湖那条路我最快跑过多少配速
  {
    of: ['sum', 'each'],
    says: /最[快慢]/,
    when: (one) => one.place !== null && namesNoDistance(one) && !one.kind,
    turn: 'most',
  },
  // 哪天心率最高 比赛除外
  {
    of: ['race', 'top'],
    says: /最/,
    // kind is no help here, since figureIn has already cleared it when races are left out.
    when: (one) => one.isWithoutRaces && namesNoDistance(one),
    turn: 'most',
  },
  // 最快和最慢的半马差几分钟
  { says: /最快.*最慢|最慢.*最快/, when: isOfRace, turn: 'faster' },
  // 跑够 200 的月份今年有几个
  { of: ['reach', 'each'], says: /[月周]份?(里|中)?(有|是)?(几|多少)个/, turn: 'count' },
  // 心率 140 以下的占多少
  { says: /占了?(多少|几|百分|比)/, turn: 'share' },
  // 从全马到这次半马隔了多久
  { says: /隔了?(多久|[几多少]+个?[天周月])/, when: isOfTwoRaces, turn: 'race' },
  // 10 公里每年最快多少, 半马平均每年快几秒
  { says: /每一?年.*[快慢]|[快慢].*每一?年/, when: namesDistance, turn: 'best' },
  // 全马第几公里最慢
  { says: /第几公里|哪一?个?公里/, when: isOfRace, turn: 'splits' },
  // 哪年没怎么跑
  { of: ['first', 'did', 'judge', 'last'], says: /哪一?个?[年月周].{0,3}(没怎么|没好好|最)/, turn: 'top' },
  // 周跑量稳定在多少, 我周跑量多少
  { of: ['sum'], says: /稳定|维持|保持|[周月]跑量/, when: ({ span }) => !span, turn: 'each' },
  // 受伤前一个月跑了多少 is a sum, whatever it comes to each week.
  {
    of: ['each'],
    says: /跑了(多少|几公里|多远)/,
    not: /平均|一般|每|通常|平时|平常|大概|分别|各|都|均/,
    // A free stretch of days only. A calendar week or month is dealt with further down, where the
    // time is held against the unit.
    when: ({ span }) => span?.of === 'days',
    turn: 'sum',
  },
  // 跟 10 月比 我间歇快了吗
  {
    says: /^(?=.*(比(?!赛)|[跟和与])).*[快慢高低]/,
    // The one time is what the present is compared with, so it has to be longer than a day.
    // Repetitions of a single day go on towards the rules for sets.
    when: (one) => isOfReps(one) && isOfOneTime(one) && !isOfOneDay(one),
    turn: 'compare',
  },
  // 去年快还是今年快 is of all runs, not of two.
  {
    of: ['faster'],
    // No pattern is needed, as the learned turn says enough. 去年 and 今年 become compare, while 昨天
    // and 前天 pass by and can stay faster, which sets two runs beside one another.
    when: (one) => one.periods.length === 2 && !isOfRace(one) && !areDays(one),
    turn: 'compare',
  },
  // 昨天的和上周五的比 哪个跑得好
  {
    says: /[跑练]得?(更|比较)?好/,
    // Repetitions are kept out, as two such days are better told set by set by a later rule.
    when: (one) => one.periods.length === 2 && areDays(one) && !isOfReps(one),
    turn: 'faster',
  },
  // 上个月的跑量在历史上排第几, 这个月跑量破纪录了吗
  {
    says: /^(?=.*(跑量|公里)).*(第几(?!公里)|排老?几|(破|创|刷新).{0,2}(纪录|新高))/,
    // A month can be ranked among months; a single day or a free stretch such as 最近 30 天 is passed
    // over.
    when: ({ span }) => span !== undefined && span.of !== 'day' && span.of !== 'days',
    turn: 'top',
  },
  // 我最近老是晚上跑吗
  {
    of: ['did'],
    says: /老是|总是|经常|都是?在?(早|晚|中午|下午)/,
    when: ({ hours }) => hours !== null,
    turn: 'clock',
  },
  // 我上次比赛心率是不是太高
  {
    of: ['race', 'last'],
    says: /[太偏]高|高不高|正常/,
    when: (one) => isOfRace(one) && isOfHeart(one),
    turn: 'judge',
  },
  // 最快那公里
  { says: /最快.*公里|公里.*最快/, when: ({ km, span }) => km === 1 && span?.of !== 'day', turn: 'best' },
  // 最快的半马比第一次快多少
  { says: /比(第一|头一|最早|首)/, when: namesDistance, turn: 'progress' },
  // 半马比全马配速快多少: their bests beside one another
  { says: TWO_DISTANCES, when: ({ span }) => !span, turn: 'best' },
  // 5 公里这几年是快了还是慢了
  {
    of: ['compare', 'faster', 'former'],
    says: /[快慢]/,
    // One time is checked before span is read. The stretch has to be longer than even a leap year:
    // two years, some 730 days, pass, and 366 days don't.
    when: (one) =>
      isOfOneTime(one) && namesDistance(one) && one.span!.of === 'days' && lengthOf(one.span!) > 366,
    turn: 'progress',
  },
  // 我现在比五年前慢了多少, 今年比去年配速快了吗, 比刚开始跑快了多少
  {
    of: ['progress'],
    // Three ways to be a comparison of all runs: two times beside one another, a word for the very
    // beginning, or 比 with one time longer than a day. The pattern skips 比赛, which would otherwise
    // look like a comparison.
    when: (one) =>
      namesNoDistance(one) &&
      !one.kind &&
      (one.isOfTwo ||
        /刚开始|最开始|一开始/.test(one.text) ||
        (/比(?!赛)/.test(one.text) && isOfOneTime(one) && !isOfOneDay(one))),
    turn: 'compare',
  },
  // 歇得最久的一次
  { of: ['most'], says: /歇|休息|停跑|没跑/, turn: 'rest' },
  // 我平时 10 公里跑多少分钟
  {
    of: ['best', 'last'],
    says: /平时|平常|通常|一般/,
    when: (one) => namesDistance(one) && !isOfRace(one),
    turn: 'each',
  },
  // 比赛第一公里跑了多少
  {
    of: ['race', 'last', 'best'],
    says: /第(\d+|一)公里|最后一?\d*公里|[后前头]面?\d+公里/,
    when: isOfRace,
    turn: 'splits',
  },
  // 最近一周每天跑多少
  {
    of: ['reach', 'each', 'sum'],
    says: /每天[跑练]了?(多少|几)/,
    not: /才|得|要|平均/,
    // Without a time it isn't a list of certain days but a habit, and may stay each.
    when: ({ span }) => span !== undefined,
    turn: 'what',
  },
  // 我最高心率跑到过多少
  { of: ['sum'], says: /最高/, when: (one) => isOfHeart(one) && !one.span && !one.isThis, turn: 'most' },
  // 跑步坚持最久的一段
  { of: ['rest', 'most', 'first', 'last'], says: /坚持/, turn: 'streak' },
  // 去年和今年的全马各多少
  { of: ['race'], when: (one) => one.periods.length === 2 && namesDistance(one), turn: 'best' },
  // 我全马平均成绩
  { of: ['race'], says: /平均(成绩|用时|时间)/, turn: 'each' },
  // 11 月的长距离都多少公里
  {
    of: ['sum', 'plus', 'each'],
    says: /都(是|跑了?)?(多少|几)|分别|各/,
    not: /一共|总|加起来|平均/,
    // All four conditions narrow it to a list of distances: one time, a kind of training that
    // isn't a race, and kilometres as the measure. Asked for pace, the same words go on to later
    // rules.
    when: (one) => isOfOneTime(one) && one.kind !== null && !isOfRace(one) && one.measure === 'km',
    turn: 'what',
  },
  // 800 米间歇以前跑多少
  { of: ['best', 'race'], not: /最|PB/i, when: isOfReps, turn: 'sets' },
  // 上次 10 公里比赛每公里配速
  { of: ['race', 'last', 'each'], says: /每公里|逐公里|分段/, when: isOfRace, turn: 'splits' },
  // 记录里最长时间跑了几个小时
  { of: ['first'], says: /最[长久远快慢高]/, turn: 'most' },
  // 半个月没好好跑了吧
  { of: ['did', 'sum'], says: /没(好好|怎么|认真)/, when: ({ span }) => span !== undefined, turn: 'judge' },
  // 两次全马差了多少时间
  {
    says: /(两|2)[次场个].*差|差.*(两|2)[次场个]/,
    when: (one) => isOfRace(one) && !one.span,
    turn: 'faster',
  },
  // 跑步到现在多少年了
  { of: ['sum'], says: /[跑练].*(多少|几)年了/, turn: 'first' },
  // 每 5 公里多少
  { says: /每\d+公里/, turn: 'splits' },
  // 10 公里最近几次成绩
  { of: ['best'], says: /最近几[次场]/, when: namesDistance, turn: 'race' },
  // 我一周几堂强度课
  {
    of: ['count'],
    says: /(^|\s).{0,3}(一|每)个?[周月年].{0,3}[几多少]+/,
    // Without a time 一周几堂 is what a usual week holds; with one the learned count is left to the
    // rules below.
    when: ({ span }) => !span,
    turn: 'each',
  },
  // 半年前慢跑配速多少 现在呢
  {
    says: /现在(呢|多少|是|几)/,
    // One period is enough, since the other side of the comparison is 现在.
    when: (one) => isOfOneTime(one) && isOfEffort(one) && namesNoDistance(one),
    turn: 'compare',
  },
  // 我的第一个 10 公里什么时候跑的
  { of: ['best'], says: /第一[个次]|头一|首次/, not: /[进破最]/, when: namesDistance, turn: 'first' },
  // 上个月慢跑多少次
  {
    of: ['each'],
    says: /[几多少]+[次回趟]/,
    not: /平均|一般|平时|平常|通常|大概|[每一][周月年天]/,
    turn: 'count',
  },
  // 跑得最慢那次是多少配速
  {
    of: ['sum', 'race', 'splits', 'last'],
    says: /最[快慢长短远久累]的?(那|一)?[次趟回](?!比赛)/,
    when: (one) => namesNoDistance(one) && !isOfRace(one) && !isOfReps(one),
    turn: 'most',
  },
  // 那场比赛我排第几, 上次 30 公里补了几次胶
  {
    says: /排(名|第几)|第几名|名次|(?<!塑)胶/,
    not: /队|群|跑量|公里|名次?(不管|别管|不用)/,
    turn: 'weather',
  },
  // 我从开始到现在 10 公里快了多少
  { says: /从(一|刚|最)?(开始|第一次).{0,12}(快|提高|进步)了/, turn: 'progress' },
  // 上周日的长距离比再上一次快吗
  { of: ['last'], says: /比再?[上前]一?[次场趟]/, turn: 'former' },
  // 昨天跟前天加起来跑了多少
  { says: /加起来|合计|加一起|加在一起/, when: ({ periods }) => periods.length > 1, turn: 'sum' },
  // 风大那次掉了多少, 最开心的是哪次: no record says which
  {
    says: /(风大|下雨|雨天|下雪|大热天|雾霾|最[冷热](?!门)|最(开心|爽|难受|痛苦)|说(很|好)?累).{0,4}([那哪]|的一)[次天趟场回]/,
    turn: 'weather',
  },
  // 上周六早上我跑了没
  { of: ['clock'], says: /[跑练]了?(没|吗)|有没有[跑练]/, not: /老是|总是|经常/, turn: 'did' },
  // 最近一次长跑心率后面飘了没有
  { of: ['last', 'sum', 'did'], says: /[飘漂]了/, turn: 'splits' },
  // 最多那周是多少公里
  { but: 'why', says: /最[多少大高低狠猛]的?(那一?|一)个?[周月年]/, turn: 'top' },
  // 我在团里这一年跑了多少 asks of nobody else.
  { of: ['mates'], says: /[跑练]了(多少|几)/, not: /[跟和陪谁]|一起|团课|一个人|独自/, turn: 'sum' },
  // 5000 米跑了多少 is a race over them.
  { of: ['sets'], when: (one) => (one.km ?? 0) >= 3 && !isOfReps(one), turn: 'best' },
  { of: ['sets'], says: /最高/, not: /(?<!那)个|[组趟]/, when: isOfHeart, turn: 'sum' },
  // 刚入坑那会儿我 10 公里多少
  {
    of: ['each'],
    not: /次|一般|平时|通常|平均|心率|配速/,
    // A unit such as a week would make it an amount for each of them, so only a bare distance
    // turns into a best time.
    when: (one) => namesDistance(one) && !one.kind && !one.unit,
    turn: 'best',
  },
  // 前 10 公里什么配速 is a part of one run.
  {
    of: AMOUNTS,
    says: /([前头]面?|后面?|最后|第)\d+公里|\d+公里(以|之)后/,
    when: namesNoDistance,
    turn: 'splits',
  },
  // 上周跑量给我说下: a week has no weekly mean.
  {
    of: ['each'],
    not: /次|趟|天|平均(?!一?周)/,
    // With no unit named, a week is assumed: 上周 with no unit gives week against week, so sum. A
    // month asked for by the week gives month against week and stays each.
    when: ({ span, unit }) => span?.of === (unit ?? 'week'),
    turn: 'sum',
  },
  { of: ['sum'], says: /平均/, when: ({ unit }) => unit !== null, turn: 'each' },
  { of: ['sum'], says: /(?<![这那上下最近前后两三四])一个?[周月年](?!来)/, when: isOfMany, turn: 'each' },
  // 上周日跑的什么配速
  {
    of: ['what'],
    says: /什么(配速|心率)/,
    // Repetitions are looked at first, so the last interval session still gives sets and not last.
    // Then words for the last run count only where no time is named; everything else is a sum over
    // the time.
    turn: ({ kind, text, span }) =>
      kind === 'reps' ? 'sets' : MEANS_LAST.test(text) && !span ? 'last' : 'sum',
  },
  // 国庆那几天我跑了多少
  {
    of: ['what', 'last'],
    says: /[跑骑游]了(多少|几公里|多远)/,
    not: MEANS_LAST,
    when: ({ span }) => span !== undefined,
    turn: 'sum',
  },
  // 三年前跑 10 公里要多久
  {
    of: ['sum'],
    // 10 公里 in a past year passes. A distance beyond the marathon, or a single day, is left as a
    // sum or to later rules.
    when: ({ km, measure, span }) =>
      km !== null && km <= MARATHON && measure === 'time' && span !== undefined && span.of !== 'day',
    turn: 'best',
  },
  // 同样跑 10 公里 三年前要多久 现在要多久
  { of: ['alike'], not: /心率|心跳|配速|速度/, when: namesDistance, turn: 'best' },
  // 半马 PB 是哪场
  {
    of: ['race'],
    says: /PB|纪录/i,
    not: /比(?!赛)/,
    // With a time named this rule is skipped, so it covers the record over all runs.
    when: (one) => namesDistance(one) && !one.span,
    turn: 'best',
  },
  // 过去一年比赛一共花了多少时间
  { of: ['race'], says: /(一共|总共|加起来).*(多少时间|多久|几个?小时)/, turn: 'sum' },
  // 全马跑过几个了
  { of: ['race'], says: /[几多少]+[个次回]/, not: /成绩|最|哪|[几多]少?[个]?(小时|分)/, turn: 'count' },
  // 加起来有 1000 公里吗
  {
    of: ['sum'],
    says: /[有到够满过]了?\d+公里了?(以上)?[吗没不吧]/,
    // A missing distance counts as 0 and fails. 1000 passes; 30, and 45 itself, don't, being
    // within reach of a single run.
    when: ({ km }) => (km ?? 0) > A_WEEKS_KM,
    turn: 'reach',
  },
  { of: ['sum', 'count', 'did'], says: /最[长远久]/, when: ({ unit }) => !unit, turn: 'most' },
  { says: /每[个组趟]|一[个组趟](多少|几)/, when: isOfReps, turn: 'sets' },
  { of: ['race', 'sum'], says: /[前后上下]半[程段]/, turn: 'splits' },
  {
    of: ['race', 'best'],
    says: /比(?!赛)/,
    when: (one) => isOfOneTime(one) && namesDistance(one),
    turn: 'progress',
  },
  // 我每周都跑够 50 了吗
  { of: ['reach', 'did'], says: /每个?[周月]都/, turn: 'each' },
  // 今年有没有超过 30 公里的
  {
    of: ['reach'],
    says: /公里(以上)?的/,
    // 30 is the length of a run and fits; 200 is a volume and stays reach.
    when: ({ km }) => km !== null && km <= MARATHON,
    // 几次 wants a number, anything else a yes or no.
    turn: ({ text }) => (/[几多少]+[次回趟个]/.test(text) ? 'count' : 'did'),
  },
  // 半马之后跑过 10 公里没
  { of: ['reach'], says: /[跑练]过/, when: ({ km }) => km !== null && km <= MARATHON, turn: 'did' },
  { but: 'judge', says: /(同样?|一样|相同|同个)的?(\d+的?)?(心率|配速|速度)/, turn: 'alike' },
  // 10 公里最近跑了多少 is a whole run.
  {
    of: ['splits'],
    not: /每公里|半|[掉后前头匀崩漂飘第慢]/,
    // Only a whole run is meant: the pattern above throws out words for parts of one, and races
    // are left to their own rules.
    when: (one) => namesDistance(one) && !isOfRace(one),
    turn: 'last',
  },
  { when: (one) => one.isOfTwo && isOfReps(one), turn: 'sets' },
  { of: ['former'], when: ({ isOfTwo }) => isOfTwo, turn: 'faster' },
  // 这周跑几次了
  { of: ['first'], says: /[几多少]+[次回趟]/, not: /第一|首次/, turn: 'count' },
  // 跑了多少个 10 公里以上的
  { of: ['last'], says: /[几多少]+[次回趟个]/, not: /上一?[次回]|最[近后]/, turn: 'count' },
  // 这个月能不能到 200
  {
    of: ['sum'],
    says: /能(不能)?(跑|凑)?[到上满够破]\s*(\d{2,}|[一两二三四五六七八九]?[百千万])/,
    turn: 'reach',
  },
  // 哪年没怎么跑
  { of: ['why'], says: /哪一?个?[年月周]/, turn: 'top' },
  // 这周跑够了没
  { of: ['did'], says: /够了?[没吗不]/, turn: 'judge' },
  // 刚开始跑步那会儿我配速多少
  { of: ['first'], says: /那(会|时|阵)/, when: isOfEffort, turn: 'sum' },
  // 从 3 月到现在跑了多少
  {
    of: ['first'],
    says: /多少|几公里|多远/,
    not: /第一|首次/,
    // 多少 since a time is an amount over it; with no time the question can still be about the first
    // run.
    when: ({ span }) => span !== undefined,
    turn: 'sum',
  },
  // 最近半年几场比赛
  { of: ['race'], says: /(?<![哪那])(几|多少)场/, not: /成绩|最/, turn: 'count' },
  // 这两个月哪个月多
  {
    of: ['compare'],
    says: /哪/,
    // The unit is what gets ranked within the stretch, so without one there is nothing to choose
    // among. Testing for one time first makes the read of span sound.
    when: (one) => isOfOneTime(one) && one.span!.of === 'days' && one.unit !== null,
    turn: 'top',
  },
  // 上个月有没有超过 300 公里
  {
    of: ['compare'],
    says: /(超过|过了?)\d+公里/,
    when: namesDistance,
    // 300 can only be a volume, so reach; 30 may be one run, so did. The limit of 45 itself still
    // gives did. km is known to be there from the condition above.
    turn: ({ km }) => (km! > A_WEEKS_KM ? 'reach' : 'did'),
  },
  // 坡跑平均多少秒
  { of: ['each'], says: /多少秒/, turn: 'sets' },
  // 一般周几跑长距离
  { of: ['each'], says: /(?<![一每])周几(?![次天回趟])/, turn: 'top' },
  { of: ['sum'], says: /[跑练]了(多少|几)天/, turn: 'count' },
  // 上回间歇比上上回快吗: set by set
  { of: ['former'], when: isOfReps, turn: 'sets' },
  // 还没跑到 250 吧
  { of: ['did'], says: /[到够满]\s*(\d{3,}|[一两二三四五六七八九]?[百千万])/, turn: 'reach' },
  // 跑够 200 了吗
  { of: ['judge'], says: /[够到满过]了?\s*(\d{2,}|[一两二三四五六七八九]?[百千万])/, turn: 'reach' },
  // 周三间歇平均多少
  { of: ['each'], when: (one) => isOfReps(one) && isOfOneDay(one), turn: 'sets' },
  // 上次越野爬了多少 is no time over a distance.
  {
    of: ['race'],
    when: ({ measure, span }) => measure === 'climb' && !span,
    turn: 'last',
  },
  // 有没有哪天跑得特别慢, 有没有哪次心率特别高
  {
    says: /哪[次天回趟].{0,6}(特别|异常|偏|太|很|格外)[快慢高]/,
    // Two times are left to the comparing rules, and repetitions to the rules for sets.
    when: (one) => !one.isOfTwo && !isOfReps(one),
    turn: 'most',
  },
  // 这个月少跑了吗
  { of: ['did', 'sum'], says: /[多少]跑了[吗没吧]/, turn: 'judge' },
  // 哪天最累
  { of: ['top'], when: (one) => isOfHeart(one) && (!one.unit || one.unit === 'day'), turn: 'most' },
  // 我上一个 5 公里多少分钟
  {
    of: ['best'],
    says: /上一?[个次回趟]|最近一?[次个回场]/,
    not: /最(?![近高])|破|进|PB|纪录/i,
    when: namesDistance,
    // A race keeps to races; any other run over that distance gives the last one.
    turn: (one) => (isOfRace(one) ? 'race' : 'last'),
  },
  // 上个月最快的一次是多少配速, 跑步机上最快配速, 长跑最快什么配速
  {
    of: ['best'],
    says: /最[快慢]/,
    // A kind other than trail is enough by itself, so 长跑最快什么配速 becomes most. Trail, or no kind at
    // all, also needs words that point at one run, or 跑步机.
    when: (one) =>
      namesNoDistance(one) &&
      !isOfRace(one) &&
      ((one.kind !== null && one.kind !== 'trail') || /的?(那|一)次|哪[天次趟]|跑步机/.test(one.text)),
    turn: 'most',
  },
  // 上次半马心率多少
  {
    of: ['splits'],
    not: /[前后上下]半|前|后|公里|漂|飘|每|匀|掉|稳/,
    when: isOfHeart,
    turn: 'last',
  },
  // 晚上跑的什么
  { of: ['clock'], says: /[跑练]的?(是)?什么(?!时)/, turn: 'what' },
  { of: ['best', 'most'], says: /最[快慢]的?[那哪]?一?个?公里/, turn: 'splits' },
  // 早上那种慢跑我心率一般多少
  { of: ['clock'], says: /[几多少]+[次回趟]/, turn: 'count' },
  { of: ['best'], says: /每公里|分段/, not: /最快/, turn: 'splits' },
  { of: ['clock'], not: /[早晨].*晚|晚.*[早晨]/, when: isOfEffort, turn: 'each' },
  { of: ['best'], says: /最[差慢]/, when: namesDistance, turn: 'race' },
  // 去年跟今年半马差几分钟 asks for the best of each.
  { but: 'count', when: (one) => one.isOfTwo && isOfRace(one) && namesDistance(one), turn: 'best' },
  // 11 月跑量比 10 月多吗
  {
    says: /[快慢]/,
    // Has to stand above the wide rule that turns amounts of two times into compare, or two days
    // would never get to faster.
    when: (one) => one.isOfTwo && one.kind !== null && !isOfRace(one),
    // Two days are two runs beside one another; longer times are compared as wholes.
    turn: (one) => (areDays(one) ? 'faster' : 'compare'),
  },
  {
    but: 'count',
    says: /[天个次]跑?得?[远多长久]/,
    when: ({ isOfTwo }) => isOfTwo,
    turn: 'compare',
  },
  { of: [...AMOUNTS, 'most'], when: ({ isOfTwo }) => isOfTwo, turn: 'compare' },
  { when: (one) => one.isOfTwo && isOfRace(one), turn: 'compare' },
  // 半马比去年快了没
  { of: ['compare'], when: (one) => isOfRace(one) && namesDistance(one), turn: 'progress' },
  { says: OF_WEEKS, turn: 'count' },
  { says: /一?周[跑练]了?满?(\d+|[两三四五六七八])次.{0,4}[几多]少?个?周/, turn: 'count' },
  { says: /越(跑越|来越)[快慢]/, turn: ({ span }) => (span?.of === 'day' ? 'splits' : 'progress') },
  { says: /[退进]步/, turn: 'progress' },
  { of: ['last', 'most', 'when'], not: /最(?![近后])/, when: ({ last }) => last !== null, turn: 'what' },
  { says: /分别|各/, when: ({ last }) => last !== null, turn: 'what' },
  { of: ['did', 'count'], not: /[月周]/, when: ({ km }) => (km ?? 0) > 150, turn: 'reach' },
  { of: ['count'], says: /每[年月周]/, turn: 'each' },
  {
    of: AMOUNTS,
    says: /[2-9]00|000|每[个组趟]|[最前]后?.{0,2}组/,
    // With no distance in km, figures such as 400 or 1000 are left to stand for the length of a
    // repetition.
    when: (one) => isOfReps(one) && namesNoDistance(one),
    turn: 'sets',
  },
  { says: /平均[一每]次|[一每]次平均/, turn: 'each' },
  // Of one day it is how high the heart went.
  { of: ['most'], when: (one) => isOfHeart(one) && one.span?.of === 'day', turn: 'sum' },
  // 最猛的一周 is a week, and no run.
  {
    of: ['most'],
    says: /最.{0,5}[周月年]|哪一?个?[周月年].*最/,
    // A week, month or year is ranked as a whole by top. With a day, or no unit, the question can
    // stay most, which picks a run.
    when: ({ unit }) => unit !== null && unit !== 'day',
    turn: 'top',
  },
  { of: ['reach'], when: ({ sport }) => sport !== 'RUN', turn: 'count' },
  // 有几次跑进 5 分配速
  {
    says: /[几多少]+([次回趟]|公里)/,
    // heartOver is looked at only where fasterThan is null or undefined; with neither the rule
    // fails.
    when: ({ fasterThan, heartOver }) => Boolean(fasterThan ?? heartOver),
    turn: 'count',
  },
  {
    of: ['best'],
    // Questions of how many times under a pace have been taken by the rule above, so what is left
    // asks for one such run.
    when: ({ fasterThan }) => fasterThan !== null,
    // The first one where it says so, otherwise the latest.
    turn: ({ text }) => (/第一次|首次/.test(text) ? 'first' : 'last'),
  },
  // 今年跑满一小时的有多少次
  {
    of: ['best', 'sum', 'race'],
    says: /[几多少]+次/,
    // A least duration makes it a number of runs that lasted that long, whichever of the three
    // turns was learned.
    when: ({ longerThan }) => longerThan !== null,
    turn: 'count',
  },
  // 上周练了几小时 names no race.
  { of: ['race'], says: /[练跑]了(多少|几)/, when: (one) => !one.kind && namesNoDistance(one), turn: 'sum' },
  // 跑量破 2500 is no best time, and 第 3000 公里 no part of one run.
  { of: ['best'], says: /跑量|里程|破\s*(\d{4,}|千)/, when: namesNoDistance, turn: 'reach' },
  { of: ['splits'], says: /第\d{3,}公里/, turn: 'reach' },
  { of: ['most'], says: /最快/, when: namesDistance, turn: 'best' },
  // Without a time it is what is usual, or the last one.
  {
    of: ['sum'],
    says: /平时|平常|一般|通常/,
    // Having no period isn't enough: isSinceRace bounds the question too, and then a sum still
    // makes sense.
    when: ({ span, isSinceRace }) => !span && !isSinceRace,
    turn: 'each',
  },
  {
    of: ['sum'],
    says: new RegExp(`${MEANS_LAST.source}|那[天堂节趟]`),
    // Stands below the rule for habits, so text with both 平时 and a word for the last run becomes
    // each. Only the source of MEANS_LAST is joined into the pattern; flags don't come along.
    when: ({ span, isSinceRace }) => !span && !isSinceRace,
    turn: 'last',
  },
]

/**
 * Two times alone don't make a comparison. 去年还是今年 does, while 去年和今年比赛 doesn't, as 和 isn't listed
 * and 比 before 赛 is skipped.
 */
const BESIDE = /超过|超了|赶上|比(?!赛)|哪[个年月周次场天]|还是|差/

/** Of a text without its times */
export function turnOf(learned: Turn, text: string, asked: FigureAsked): Turn {
  // The list is shared with the caller and only read here. figureIn may add a last-year period to
  // it afterwards, which can't change the turn already chosen.
  const { periods } = asked
  // text comes after the spread, so the wording without times replaces any text that asked
  // carries. isOfTwo wants exactly two periods; with three it is false and the comparing rules
  // that need it are passed over.
  const question: Question = {
    ...asked,
    text,
    span: periods[0],
    isOfTwo: periods.length === 2 && BESIDE.test(text),
  }
  // find stops at the first fit. A rule without but passes that test, as undefined is never equal
  // to a learned turn.
  const found = RULES.find(
    ({ of, but, says, not, when }) =>
      (!of || of.includes(learned)) &&
      but !== learned &&
      (!says || says.test(text)) &&
      !not?.test(text) &&
      (!when || when(question)),
  )
  // Only the lack of a fitting rule leads back to the learned turn.
  const turn = found?.turn ?? learned
  // A turn given as a function is settled here, so the caller gets a plain turn in either case.
  return typeof turn === 'string' ? turn : turn(question)
}
