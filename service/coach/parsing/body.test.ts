/*
 * Checks how a runner's words about the body are heard. The pain and illness phrases go through
 * `normalizeQuestion` and then `wordsOfNow`, so a phrase may go unheard because its words were cut
 * before the reader saw them. Places and courses are read from the normalized text alone.
 */
import { expect, test } from 'vitest'
import { courseOf, hurts, siteNamed, speaksOfIllness } from './body.ts'
import { normalizeQuestion } from './plain.ts'
import { wordsOfNow } from './reported.ts'

test.each<[what: string, hears: (text: string) => boolean, yes: string[], no: string[]]>([
  [
    'pain',
    hurts,
    [
      '膝盖有点疼',
      '昨天崴脚了',
      '不疼了，还肿着',
      '以前膝盖受过伤，今天又肿了',
      '去年伤过的膝盖今天有点疼',
      '小腿骨头疼',
      '跟腱早上紧',
    ],
    [
      '膝盖不疼',
      '没有哪里疼',
      '消肿了',
      '去年膝盖疼过',
      '以前出现过小腿疼',
      '上学时崴过脚',
      '老怕崴脚',
      '跟腱为什么会肿',
      '心疼我的鞋',
      '头疼的天气',
    ],
  ],
  [
    'an illness',
    speaksOfIllness,
    [
      '这三天都发烧',
      '感冒还没好',
      '38度5 今天还能跑吗',
      '不是感冒 是发烧了',
      '拉肚子了',
      '感冒好了',
      '烧了一晚上',
      '夜里又烧',
      '吐了三次',
      '打完疫苗发烧了',
      '我39度还能跑吗',
    ],
    [
      '没发烧没感冒',
      '我是跑步发烧友',
      '打了流感疫苗',
      '怎么预防感冒',
      '上个月感冒过',
      '小时候得过肺炎',
      '感冒早就好了',
      '跑了 38.5 公里',
      '老毛病了',
      '跑多久开始烧脂肪',
      '今天39度还能跑吗',
    ],
  ],
])('a message reports %s, unless it is denied, supposed or long ago', (_, hears, yes, no) => {
  // Whole lists are compared, so a failure shows which phrases were missed or wrongly heard.
  const heard = (all: string[]) => all.filter((text) => hears(wordsOfNow(normalizeQuestion(text))))
  expect([heard(yes), heard(no)]).toEqual([yes, []])
})

test('the coach knows the places by the names that they have on the body map', () => {
  // The body pattern has neither a bare 踝 nor 足跟, so these rely on `normalizeQuestion` respelling
  // them first.
  const sites = { 右踝疼: '右脚踝', 左足跟疼: '左脚跟', 右脚踝疼: '右脚踝', 足底疼: '足底' }
  const found = Object.keys(sites).map((text) => [text, siteNamed(normalizeQuestion(text))])
  expect(Object.fromEntries(found)).toEqual(sites)
})

test('the coach’s answer depends on how the runner says that it goes', () => {
  // 我完全好了吗 sounds healed, but 吗 makes it a question, and without pain that gives null.
  const courses = {
    膝盖疼: 'hurts',
    膝盖又疼了: 'returns',
    跑开了就不疼了: 'returns',
    膝盖好一点了: 'eases',
    膝盖不疼了: 'better',
    膝盖完全好了: 'healed',
    我完全好了吗: null,
    几天能好: null,
  }
  const found = Object.keys(courses).map((text) => [text, courseOf(normalizeQuestion(text))])
  expect(Object.fromEntries(found)).toEqual(courses)
})
