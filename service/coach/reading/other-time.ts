/** 305 稳不稳, and then 那 310 呢: the same question of another time */

const LEADS_UP =
  /^(?:那么?|要是|如果|换成|改成|跑|就|按|想|冲击?|挑战|试试|一下|[\s，,])+|(?:呢|[这那][次回]|能|行吗|可以吗|行不行|有戏吗|有可能吗|[\s？?。])+$/g
const TIME = String.raw`\d[:：]\d\d(?:[:：]\d\d)?|\d小时(?:半|\d{1,2}分?)?|[破进](?:[6-9]\d|[2-5二三四五])(?![\d十:：])|(?<![\d.])[1-5][0-5]\d(?![\d.]|\s*(?:米|公里|斤|次|天|岁))|(?<!\d)\d{2,3}分(?!钟?一?组)`
const ONLY_TIME = new RegExp(`^(?:${TIME})$`)
const OF_RACE = /全马|半马|马拉松|公里|目标|配速|[破进]|稳|行吗|够|比赛|预测|有戏/

/** What may be run now over some distance */
const IS_FORECAST =
  /^(?!.*[疼伤停])(?=.*(马|公里)).*(能跑(多少|几|进|到)|(现在|预测|水平).*(多久|多少|几|能))/
const ONLY_DISTANCE = /^(半马|全马|马拉松|\d+(\.\d+)?(公里|k))$/i

const DISTANCES = /半马|全马|马拉松|\d+(?:\.\d+)?公里/g

export function withOtherTime(text: string, before: string): string | null {
  const time = text.replaceAll(LEADS_UP, '')
  // 全马呢, 5 公里多少 after 半马 1:27 对应 10 公里多少: what the same time is worth over that
  const asked = time.replace(/(能?跑|大概|要)*(多少|几分)?$/, '')
  const named = [...before.matchAll(DISTANCES)]
  const [, target] = new RegExp(TIME).test(before) ? named : []
  if (target && ONLY_DISTANCE.test(asked)) return `${before.slice(0, target.index)}${asked}多少`
  // 那半马呢 after 我 10 公里能跑进 45 吗
  if (ONLY_DISTANCE.test(time) && IS_FORECAST.test(before)) return `按我现在的水平${time}能跑多少`
  const told = [...before.matchAll(new RegExp(TIME, 'g'))].at(-1)
  if (!told || !OF_RACE.test(before)) return null
  // 那 27 呢 after 1 小时 25
  const whole = /^[1-5]\d$/.test(time) ? told[0].replace(/(?<=[:：时])\d{1,2}$/, time) : time
  if (!ONLY_TIME.test(whole) || whole === told[0]) return null
  return before.slice(0, told.index) + whole + before.slice(told.index + told[0].length)
}

/** 半马破 80 要多少配速, and then 10 公里几分过: of that time */
export function ofTimeBefore(text: string, before: string): string | null {
  const [time] = new RegExp(TIME).exec(before) ?? []
  if (!time || !OF_RACE.test(before) || new RegExp(TIME).test(text)) return null
  return `${/半马|全马|马拉松/.exec(before)?.[0] ?? ''}${time}，${text}`
}

const OWN_AIM = /^(?:我|[他她]|那|的|是|目标|打算|准备|想|要|跑|[进到])+|[\s，,]|(?:左右|以内|[的吧呢啊])+$/g
const AIM = /^(?:\d|[两二三四五六])个?半?小时(?:半|\d{1,2}分?|[一二三四五十]{1,3}分?)?$/

const ASKS_PACE = /^那?[他她]?(?:的|要|该)*(?:跑|配速|每公里)(?:要|该|是|得|到)*(?:多少|多快|几分)/
/** 那她配速多少, after whether somebody runs a half below two hours */
export function paceForAim(text: string, before: string): string | null {
  const [race] = /半马|全马|马拉松/.exec(before) ?? []
  const [time] = /(?:\d|[两二三四五六])个?半?小时(?:半|\d{1,2}分?)?/.exec(before) ?? []
  return race && time && ASKS_PACE.test(text) ? `${race}${time}要多少配速` : null
}

/** 我目标 1 小时 50, after how to run a half, 他目标两小时, after how to pace a friend: the pace for it */
export function paceOfTime(text: string, before: string): string | null {
  const time = text.replaceAll(OWN_AIM, '')
  const [race] = /半马|全马|马拉松/.exec(before) ?? []
  return race && AIM.test(time) ? `${race}${time}要多少配速` : null
}
