/*
 * Tells from word lists whether a message asks nothing, and whether it sounds bad or good; where
 * words of both lists occur, it sounds bad only.
 */
import type { Glance } from '../../figures/glance.ts'

/** What is only told, with nothing asked */

const ASKS =
  /[吗呢么？?]|什么|啥|怎么|咋|多少|多久|几|哪|谁|如何|是不是|(能|行|要|会|好|对|有|可以)(不|没)\1?|(.)[不没]\3|帮我|给我|替我|出.{0,3}主意|推荐|建议|[改换加删减]|取消|安排/
const BAD =
  /烦|气|累|难|糟|惨|倒霉|丢|坏|吵|骂|加班|开会|泡汤|老板|领导|客户|甲方|居然|竟然|偏偏|又要|唉|哎|呜|哭|怕|愁|堵|冤|委屈|失眠|没睡|输了|黄了|挨/
const GOOD = /哈|嘿|耶|开心|高兴|爽|终于|成功|赢|过了|恭喜|幸福|喜欢|好看|真美|好吃|舒服|太棒/

/**
 * 今天累, with three signs, is too short.
 */
const SHORTEST = 4

export const tellingSituations = {
  onlyTells: ({ question }: Glance) => question.length >= SHORTEST && !ASKS.test(question),
  soundsBad: ({ question }: Glance) => BAD.test(question),
  soundsGood: ({ question }: Glance) => GOOD.test(question) && !BAD.test(question),
}
