/*
 * Answers whether a watch's data has arrived, separately for runs, for nightly health figures and
 * for runs recorded too short, and says what to do next. Each teller looks for the data first and
 * only then for a cause: no watch bound, a lapsed authorization, or a sync still to be done. That
 * order keeps a lapsed watch from being blamed for data that is there.
 */
import { formatClockDuration } from '../../../src/training/format.ts'
import { shiftDateKey } from '../../../src/lib/time.ts'
import { METRICS, metricOf } from '../../body/recovery.ts'
import { bindingsOf, healthSourcesOf } from '../../devices/bindings.ts'
import { latestRun, type Glance, type Run } from '../../figures/glance.ts'
import { daysNamed } from '../../figures/question.ts'
import { dayText, shortNumber } from '../../figures/words.ts'
import type { Tellers } from './tellers.ts'

/** Whether what a watch recorded has come in, and what keeps it */

const NAMES: Record<string, string | undefined> = {
  GARMIN: '佳明',
  COROS: '高驰',
  HUAWEI: '华为',
  ZEPP: 'Zepp',
  SUUNTO: 'Suunto',
  POLAR: 'Polar',
  APPLE_HEALTH: 'Apple 健康',
}

const sourcesOf = ({ world, userId }: Glance) => healthSourcesOf(bindingsOf(world, userId))
const isLapsed = ({ state }: { state: string }) => state === 'REAUTH_NEEDED'

const AUTHORIZE = '[做：打开菜单里的「设备管理」，点「重新授权」]，授权页上的每一项都勾上。'

const runText = ({ entry, day }: Run, { today }: Glance) =>
  `${dayText(day, today)} ${entry.clock} 的${entry.name}，${shortNumber(entry.distanceKm ?? 0)}公里`

/** 昨天的没传过来: mostly it has come in the meantime. */
function arrivedTold(glance: Glance): string[] {
  const { question, today } = glance
  // Days still to come are passed over; without a usable day the question is taken to be about
  // today.
  const named = daysNamed(question, today, 'past').find((day) => day <= today)
  const day = named ?? today
  const there = latestRun(glance, (run) => run.day === day)
  if (there) return [`进来了：${runText(there, glance)}。`, '在「训练」的「记录」里，点那一天就能打开。']
  const sources = sourcesOf(glance)
  const last = latestRun(glance)
  const newest = last ? [`最近进来的跑步是${runText(last, glance)}。`] : []
  if (!sources.length)
    return [
      /绑/.test(question)
        ? '我这边没看到绑好的手表，多半是最后一步没点完。'
        : '还没绑手表，跑步不会自己进来。',
      '[做：在菜单的「设备管理」里绑一次]。没有手表，跟我说一句跑了多少、多久，我替你写上。',
    ]
  const lapsed = sources.find(isLapsed)
  // Blamed only if every source has lapsed: while one still works, syncing is the better advice.
  if (lapsed && sources.every(isLapsed))
    return [`${NAMES[lapsed.provider]}的授权断了，所以没进来。`, AUTHORIZE, ...newest]
  return [
    '先在手表自己的 App 里同步一次，再到菜单的「设备管理」点「立即同步」。',
    ...newest,
    '还是没有，就从手表的 App 导出那次的文件，在「运动录入」里导进来。',
  ]
}

/** 睡眠怎么停在 17 号了 */
function nightsTold(glance: Glance): string[] {
  const { world, userId, question, today } = glance
  // Sleep is the fallback where neither of the other two figures is mentioned.
  const key = /hrv|变异/i.test(question) ? 'hrv' : /静息|心率/.test(question) ? 'resting-heart-rate' : 'sleep'
  const kind = METRICS.find((one) => one.key === key)!
  const { metric } = metricOf(world, userId, kind)
  const { latestDate, provider, state } = metric
  // A night is called after the evening it began: figures dated the 17th belong to the night of
  // the 16th.
  const night = latestDate && dayText(shiftDateKey(latestDate, -1), today)
  if (state === 'STALE' && provider)
    return [`${NAMES[provider]}的授权断了，${kind.label}停在${night}那晚。`, AUTHORIZE]
  const lapsed = sourcesOf(glance).find(isLapsed)
  // Last night's figures are in, so a lapsed source is only mentioned beside the one that
  // delivered them.
  if (latestDate === today)
    return [
      `昨晚的${kind.label}在，在首页的「身体」里。`,
      ...(lapsed
        ? [`它来自${NAMES[provider!]}；${NAMES[lapsed.provider]}的授权断了，要用它就重新授权。`]
        : []),
    ]
  if (latestDate)
    return [
      `${kind.label}到${night}那晚为止，昨晚的还没传过来。`,
      '[做：打开手表自己的 App 同步一次]，过几分钟再看。',
    ]
  // Reached only when there has never been a figure: either nothing is bound, or a bound source
  // sends none.
  if (!sourcesOf(glance).length)
    return [`还没绑手表，所以没有${kind.label}。`, '[做：在菜单的「设备管理」里绑一次]，戴着睡一晚就有。']
  return [`手表没把${kind.label}传过来，多半是授权时没勾健康数据。`, AUTHORIZE]
}

/** 明明跑了 5 公里，怎么只记了 3 公里 */
function recordedTold(glance: Glance): string[] | null {
  const { question, today } = glance
  const named = daysNamed(question, today, 'past').find((day) => day <= today)
  // Without a day in the question the latest run is taken.
  const run = latestRun(glance, ({ day }) => !named || day === named)
  // Null rather than a sentence, as there is no run whose distance could be told.
  if (!run) return null
  const { entry, day } = run
  const [time, km] = [formatClockDuration(entry.durationSeconds), shortNumber(entry.distanceKm ?? 0)]
  const when = dayText(day, today)
  return [
    `${when}手表传来的就是${km}公里、${time}，多半是开晚了或者停早了。`,
    `[做：少的那段补一条]，跟我说「${when}跑了 2 公里 12 分钟，补上」，我写好草稿。`,
  ]
}

export const syncTellers: Tellers = { arrived: arrivedTold, nights: nightsTold, recorded: recordedTold }
