/*
 * Reads a short follow-up to a team text and turns it into a complete request for `asking`.
 * `ofNotice` takes the first case that fits, so their order matters; additions, shifts and a
 * kinder tone extend the earlier request, while `mended` swaps details inside it. Null means that
 * nothing here applied.
 */
import { periodsIn } from '../figures/periods.ts'
import { questionsIn } from './choosing.ts'
import { asking, type Read, type Talk } from './going-on.ts'
import { isForOthers } from './scripts.ts'
import { PLACE_END } from './told/session-wishes.ts'
import { isBareWish } from './told/team-notice.ts'

/** 改成七点, 再加一句带水: what becomes of a text that he wrote for the team */

const ADDS = /^(?:再|帮我|那|还要?|最后)*(?:加一?[句个上]|加上|写上|补一?句|补上|提一?[句下])[：:，,\s]*(.+)/
const CHANGES = /[改换挪]|不是|不对|错了|应该是?/
/** 时间也推后半小时 */
const SHIFTS = /(推[迟后]|延后|往后|晚|提前|早)[^，。]{0,3}(小时|分钟|刻钟)/
const SHORT = 9

/** The part of the day stays what it was: 早上六点半, 七点 */
const CLOCK =
  /(?!一点(?![半钟]))(?:\d{1,2}[:：]\d\d|[\d一二两三四五六七八九十]+点(?:半|[一三]刻|\d+分?|[二三四五]?十[一二三四五六七八九]?分?)?)(?!公里|米)/
/**
 * The lookahead keeps verbs and clock characters such as 到 and 点 out of the name, so 改到 isn't
 * taken as part of the place.
 */
const PLACE = new RegExp(`(?:(?![在到去点半改换成是\\s，,])\\p{Script=Han}){1,8}?${PLACE_END}`, 'u')
const LENGTH = /\d+(?:\.\d+)?公里/

/** 上次团课谁没来 is nothing to tell anybody. */
const ASKS = /谁|哪|几|什么|啥|怎么|多少|吗$/

/** Said more kindly */
const KINDER = /客气|礼貌|委婉|亲切|热情|[软温]/

function mended(before: string, text: string, today: string): string | null {
  const [then] = periodsIn(text, today, 'future')
  const [old] = periodsIn(before, today, 'future')
  const onDay =
    then && old ? before.slice(0, old.at) + text.slice(then.at, then.end) + before.slice(old.end) : before
  // 改成七点 turns 周日早上六点半集合 into 周日早上七点集合; without an earlier time, ，七点集合 is appended instead. These
  // patterns must stay without the g flag, or `test` and `exec` would carry a position over
  // between calls.
  const whole = [CLOCK, PLACE, LENGTH].reduce((rest, part) => {
    const [said] = part.exec(text) ?? []
    if (!said) return rest
    return part.test(rest) ? rest.replace(part, said) : `${rest}，${said}${part === CLOCK ? '集合' : ''}`
  }, onDay)
  return whole === before ? null : whole
}

export function ofNotice({ text, before, script, side, glance: { today } }: Talk): Read | null {
  // 写个通知吧, after talking of what it shall tell
  if (isBareWish(text) && isForOthers(script) && script.tells !== 'teamNotice' && !side?.isItsOwn) {
    const told = before
      .split(/[\s，,。；;！!？?]+/)
      .filter((part) => part && !questionsIn(part).length && !ASKS.test(part))
    // With only questions before it, there is nothing to announce.
    return told.length ? asking(`写个通知，${told.join('，').replace(/我?(想|准备|打算|要)/, '')}`) : null
  }
  // 写句话提醒他们, of those who haven't answered yet
  if (script.tells === 'teamUnanswered' && /写|发|提醒|催/.test(text) && !side?.isItsOwn) {
    const [then] = periodsIn(before, today, 'future')
    return asking(`写句话催没报名的 ${then ? before.slice(then.at, then.end) : ''}`.trim())
  }
  if (script.tells !== 'teamNotice') return null
  // Goes before the shifts: 再加一句提前十分钟到 fits both, and is an addition.
  const [, added] = ADDS.exec(text) ?? []
  if (added) return asking(`${before}，${added}`)
  const [shift] = SHIFTS.exec(text) ?? []
  // The clock isn't recalculated; 推后半小时 is just appended.
  if (shift) return asking(`${before}，${shift}`)
  if (KINDER.test(text)) return asking(`${before}，${/队长|领队/.test(before) ? '麻烦你了' : '辛苦大家'}`)
  const whole = CHANGES.test(text) || text.length < SHORT ? mended(before, text, today) : null
  return whole ? asking(whole) : null
}
