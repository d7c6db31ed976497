import type { MentionMember, MentionTeam } from '../../src/lib/api/coach.ts'
import { people, type Person } from '../people.ts'
import { privateNamesOf } from '../visibility/remarks.ts'
import { teamsOf } from '../teams/teams.ts'
import type { World } from '../world.ts'

/** The people whom a runner can mention to the coach */

/** Pinyin of most characters in the sample people's names; a character with two readings has two entries. */
const READINGS = (
  '林lin 越yue 程cheng 远yuan 山shan 何he 晓xiao 周zhou 遥yao 小xiao 满man 在zai 路lu 上shang 陈chen 一yi 鸣ming ' +
  '沈shen 南nan 星xing 顾gu 平ping 欧ou 阳yang 若ruo 彤tong 王wang 高gao 明ming 苏su 北bei 梁liang 栋dong 苗miao ' +
  '宋song 知zhi 行xing 行hang 唐tang 果guo 秦qin 川chuan 罗luo 叶ye 秋qiu 马ma 思si 胡hu 杨yang 郭guo 子zi 安an ' +
  '韩han 雪xue 魏wei 来lai 蒋jiang 杜du 任ren 天tian 孟meng 夏xia 老lao 白bai 野ye 季ji 棠tang 方fang 文wen 陆lu 可ke'
).split(' ')

/** The readings of each character; letters and digits stand for themselves. */
const spellingsOf = (name: string): string[][] =>
  [...name.replaceAll(/\s/g, '')].map((sign) =>
    /[a-z\d]/i.test(sign)
      ? [sign.toLowerCase()]
      : READINGS.filter((reading) => reading.startsWith(sign)).map((reading) => reading.slice(sign.length)),
  )

function memberFor(
  world: World,
  viewerId: number,
  { id, name, nickname, avatarObject }: Person,
): MentionMember {
  const remark = privateNamesOf(world, viewerId).get(id) ?? null
  return {
    userId: id,
    displayName: nickname,
    remark,
    accountName: name,
    avatarObject,
    namePinyin: spellingsOf(nickname),
    remarkPinyin: spellingsOf(remark ?? ''),
    accountNamePinyin: spellingsOf(name),
    self: id === viewerId,
  }
}

export const mentionDirectory = (world: World, userId: number): MentionTeam[] =>
  teamsOf(world, userId).map(({ id, name, members }) => ({
    teamId: id,
    teamName: name,
    members: [...members.keys()].flatMap((memberId) => {
      const person = people(world).get(memberId)
      return person ? [memberFor(world, userId, person)] : []
    }),
  }))
