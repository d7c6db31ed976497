/*
 * Tells which kind of session a text names, and carries the test that finds such sessions in a
 * plan. Each entry pairs a pattern for the question with a predicate for the session and the name
 * used in answers.
 */
import { type Due, isHard, isOfTeam } from '../../../figures/plan.ts'

/** Which kinds of sessions a question may name */

export type Kind = [asked: RegExp, fits: (due: Due) => boolean, name: string]
/**
 * Order decides, as the first match wins. 爬坡间歇 fits both 坡 and 间歇 and has to become 坡跑, so a
 * narrower kind must stand above a wider one.
 */
export const KINDS: readonly Kind[] = [
  [
    /(马拉松|比赛)配速的?(?!是|多|要|跑多)|马配的?课/,
    ({ session }) => session.name.includes('比赛配速'),
    '带比赛配速的课',
  ],
  // 爬坡间歇 is one of these.
  [/坡/, ({ session }) => session.name.includes('坡'), '坡跑'],
  [
    /(?<![中组])间歇/,
    ({ session }) =>
      (isHard(session) && /^(?!.*坡).*×/.test(session.name)) || /间歇|重复跑/.test(session.name),
    '间歇',
  ],
  [/长距离|长跑|拉练|[跑个次]长的|有.{0,2}长的/, ({ session }) => /长距离|长跑/.test(session.name), '长距离'],
  [/团课|团训|队里.*(课|练)|跑团.*(课|练)|集体/, isOfTeam, '团课'],
  [
    /力量|深蹲|核心|下肢|臀|稳定/,
    ({ session }) => !session.isRun && /力量|下肢|臀|核心/.test(session.name),
    '力量课',
  ],
  [/节奏|阈值/, ({ session }) => /节奏|阈值|乳酸/.test(session.name), '节奏跑'],
  [/恢复跑/, ({ session }) => session.name.includes('恢复'), '恢复跑'],
  [
    /慢跑|轻松(跑|的(?!话|周|一?周|那))|慢的(?!话)|软的/,
    ({ session }) => /恢复|轻松|慢跑|有氧/.test(session.name),
    '慢跑',
  ],
  [/有氧/, ({ session }) => session.name.includes('有氧'), '有氧跑'],
  [/强度|(配速|速度|快)课|硬课|硬的|重的|快的(?!话)/, ({ session }) => isHard(session), '强度课'],
  [/骑车|单车|自行车/, ({ session }) => /骑/.test(session.name), '骑车'],
  ...['游泳', '瑜伽', '越野', '测试', '拉伸', '变速', '法特莱克', '渐进'].map((name): Kind => [
    new RegExp(name),
    ({ session }) => session.name.includes(name),
    name,
  ]),
]

/**
 * Undefined where no kind is named; of several named kinds only the one highest in the list is
 * returned.
 */
export const kindIn = (text: string) => KINDS.find(([words]) => words.test(text))
