/*
 * Checks how a question about other people is read, in three steps: names replaced by 某人, whose
 * question it is, and a follow-up completed from what came before. The questions all go through
 * one shared world and one asking runner, so the names and remarks recognised are those this
 * runner knows.
 */
import { expect, test } from 'vitest'
import { createWorld } from '../../index.ts'
import { people, sampleId } from '../../people.ts'
import { glanceAt } from '../../figures/glance.ts'
import { aboutOther, isOfOther, nameless } from './who.ts'
import { coachIsReady } from '../../../tests/support/coach.ts'

coachIsReady()

const world = createWorld()
const asks = (question: string) => glanceAt(world, sampleId.runner, { question })
const nameOf = (id: number) => people(world).get(id)!.nickname

test('a mate is known by name, given name, family and remark, and what only looks like a name is none', () => {
  // 小程序 must survive although 小程 is a form made for the family name 程. A teller is dropped where a
  // claim about running follows, but 一鸣说膝盖疼 keeps its 某人, because the pain is his.
  const expected = {
    陈一鸣这周跑了多少: '某人这周跑了多少',
    一鸣膝盖怎么样了: '某人膝盖怎么样了',
    老宋和程哥谁快: '某人和某人谁快',
    我和马思远谁跑得多: '我和某人谁跑得多',
    小程序在哪里: '小程序在哪里',
    跑了半天心率老高: '跑了半天心率老高',
    李雷这周跑了多少: '某人这周跑了多少',
    '同事说空腹跑瘦得快 是不是': '空腹跑瘦得快 是不是',
    '一鸣说膝盖疼 要歇吗': '某人说膝盖疼 要歇吗',
  }
  expect(Object.fromEntries(Object.keys(expected).map((text) => [text, nameless(asks(text))]))).toEqual(
    expected,
  )
})

test('whether a question is about the asking one or somebody else', () => {
  const ofOthers = ['我老公膝盖疼怎么办', '陈一鸣该吃什么', '我妈能跟我跑吗', '室友问我怎么开始跑步']
  const ofOwn = [
    '我膝盖疼',
    '我老公说跑步伤膝盖 真的吗',
    '老婆说我跑太多了',
    '我和陈一鸣跑完，我膝盖疼',
    '跟老公吵架了，今天练什么',
    '碳板鞋新手能穿不 同事推荐的',
    '我妈给我买了双跑鞋 能穿去跑吗',
    '老伴让我改练太极 你怎么看',
  ]
  // The filter keeps the order, so one comparison catches both a missed question about others and
  // an own one wrongly let through.
  expect([...ofOthers, ...ofOwn].filter((text) => isOfOther(asks(text)))).toEqual(ofOthers)
})

test('what goes on about somebody says who it is', () => {
  const masiyuan = nameOf(sampleId.masiyuan)
  // The header and divider rows are skipped when counting, so 第二个 lands on the second person, not
  // on 你.
  const table = `这周跑得最多的是你。\n\n| 谁 | 公里 |\n| --- | --- |\n| 你 | 48 |\n| ${masiyuan} | 41 |`
  const ofMate = '陈一鸣这周跑了多少'
  // A null means that the follow-up stands by itself. The answer is filled in only where the
  // person must be found in it.
  const expected: [before: string, answer: string, text: string, whole: string | null][] = [
    [ofMate, '', '他什么时候能好', '陈一鸣什么时候能好'],
    [ofMate, '', '那上周呢', '陈一鸣上周跑了多少'],
    [ofMate, '', '马思远呢', '马思远这周跑了多少'],
    [ofMate, '', '那我呢', '我这周跑了多少'],
    [ofMate, '', '明天我练什么', null],
    ['这周谁跑得最多', table, '第二个呢', `${masiyuan}这周跑了多少`],
    ['这周谁跑得最多', table, '第二个伤好了吗', `${masiyuan}伤好了吗`],
    ['我老婆想跟我跑步', '', '她膝盖疼怎么办', '我老婆膝盖疼怎么办'],
    ['周三团课几点集合', '', '练什么', '周三团课练什么'],
    ['队里现在有谁受伤', '', '要不要让陈一鸣来明天的活动', '要不要让陈一鸣来明天的活动'],
    ['队里跑过全马的有几个', '', '谁最快', '队里全马谁最快'],
    ['周三训练都有谁去', '', '那马思远呢', '周三马思远来不来'],
    ['队里这周谁没跑', '这周没跑的有 2 人：陈一鸣、罗一。', '他们上周呢', '陈一鸣和罗一上周跑了多少'],
    ['我的伤别人看得到吗', '', '周遥也看不到？', '周遥能看到我的伤吗'],
    ['周三几个人来', '', '都有谁', '周三几个人来，都有谁'],
    ['马思远这两天跑了没', '', '跑多远', '马思远这两天跑了多远'],
    ['马思远上周跑了多少', '', '比我呢', '马思远和我上周谁跑得多'],
    ['我在团里排第几', '', '女生里呢', '女生里我在团里排第几'],
  ]
  const read = expected.map(([before, answer, text]) => [
    before,
    answer,
    text,
    aboutOther(asks(text), before, answer),
  ])
  expect(read).toEqual(expected)
})
