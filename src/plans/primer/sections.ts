/*
 * Holds the text of a beginner's course as plain data, with two small builders for the segments of
 * its examples. The sections lead from the idea of training, through the kinds of session, to
 * reading one's own plan. Those on running sessions add a colour and an example made of plan
 * segments, the same type that real sessions use; strength has a glossary term but neither of
 * these.
 */
import type { PlanSegment } from '@/lib/api/plan-sessions'

/** A short course for somebody who has never followed a plan */

interface PrimerSection {
  /**
   * Distinct for every section and independent of the Chinese title, so a title can be reworded
   * without changing it.
   */
  id: string
  title: string
  /** The colour in which plans show such a session */
  colorVar?: string
  /**
   * Can't be derived from the title: 长距离 has LSD here, and 间歇 has 最大摄氧量强度. The first and last
   * sections leave it out.
   */
  glossaryTerm?: string
  /** The steps of such a session */
  example?: readonly PlanSegment[]
  /**
   * Sections about a kind of session keep to three paragraphs: what it is good for, why it is in
   * the plan, and how it feels. The first and last sections have four with headings of their own.
   */
  paragraphs: readonly { heading: string; text: string }[]
}

/**
 * Makes a whole easy run, or the easy parts around harder work: the threshold example is 2 + 6 +
 * 1.5 = 9.5 km.
 */
const easy = (distanceKm: number): PlanSegment => ({ zone: 'Z2', distanceKm })
/**
 * Serves as the recovery inside a repeated segment, not as a step of its own: jog(0.4) belongs to
 * the 5 × 1 km of the interval example.
 */
const jog = (distanceKm: number) => ({ zone: 'Z1', distanceKm })

/**
 * The tuple type promises at least one section, so the first can be read without a check for
 * undefined. colorVar holds the bare name of a custom property, which needs var() around it in a
 * style. The last section explains how a plan is drawn (height for effort, width for length,
 * hatching for what is still to be run), so its text has to change along with those drawings.
 */
export const PRIMER_SECTIONS: readonly [PrimerSection, ...PrimerSection[]] = [
  {
    id: 'system',
    title: '什么是系统训练',
    paragraphs: [
      {
        heading: '人是在休息时变强的',
        text: '跑步本身让身体疲劳，跑完之后的几天里，身体一边恢复，一边变得比原来强一点。练了不休息，就只剩下疲劳。所以休息日也是课表的一部分。',
      },
      {
        heading: '多数日子轻松，少数日子用力',
        text: '轻松跑能跑得多又恢复得快，底子就靠它。用力的课效果大，但要两三天才缓得过来。每天都跑得半累不累，两头都落空。',
      },
      {
        heading: '一段一段往前走',
        text: '先把跑量攒起来，再加上更像比赛的快课，赛前减下来，让身体歇足。中间会有几周故意轻一些。每一段想练什么，写在那一周的主题里。',
      },
      {
        heading: '每次只加一点',
        text: '肌肉几周就能适应，肌腱和骨头要几个月。课表每周只加一小步，感觉还有余力也不用多跑。',
      },
    ],
  },
  {
    id: 'easy',
    title: '轻松跑',
    colorVar: '--intensity-aerobic',
    glossaryTerm: '有氧基础',
    example: [easy(8)],
    paragraphs: [
      {
        heading: '练什么',
        text: '让心脏每跳一下送出更多血，让肌肉更会利用氧气和脂肪。这些变化看不见，却是所有快课的地基。',
      },
      {
        heading: '为什么这么多',
        text: '它对身体的负担小，第二天还能接着练。跑得慢才能跑得多，跑得多才会变快。',
      },
      {
        heading: '跑起来什么感觉',
        text: '能整句整句地聊天，跑完还想再跑一会儿。觉得太慢，多半就对了。上坡可以更慢，走几步也没关系。',
      },
    ],
  },
  {
    id: 'long',
    title: '长距离',
    colorVar: '--intensity-aerobic',
    glossaryTerm: 'LSD',
    example: [easy(20)],
    paragraphs: [
      {
        heading: '练什么',
        text: '让身体习惯长时间一直跑：能量省着用，腿脚撑得住，心里也不慌。',
      },
      {
        heading: '为什么一周一次',
        text: '它是一周里最累人的一节课，要好几天才恢复得过来。一次足够让身体记住，两次就会挤掉别的课。',
      },
      {
        heading: '跑起来什么感觉',
        text: '前半程轻松得有点无聊，后半程腿慢慢变沉，但仍然能说话。超过一小时带上水，超过一个半小时带点吃的，别等渴了饿了再补。',
      },
    ],
  },
  {
    id: 'threshold',
    title: '节奏 / 阈值',
    colorVar: '--intensity-threshold',
    glossaryTerm: '阈值强度',
    example: [easy(2), { zone: 'Z3', distanceKm: 6 }, easy(1.5)],
    paragraphs: [
      {
        heading: '练什么',
        text: '练的是“稳稳地快”：同样的速度，身体积累的疲劳越来越少，你就能把它保持得更久。',
      },
      {
        heading: '为什么安排它',
        text: '从 10 公里到马拉松，成绩主要看这个速度有多快。它比间歇温和，练得到又不至于练垮。',
      },
      {
        heading: '跑起来什么感觉',
        text: '有点吃力，但心里有数：只能蹦出几个字，还能再坚持一阵。跑到最后需要咬牙，就是开头太快了。',
      },
    ],
  },
  {
    id: 'interval',
    title: '间歇',
    colorVar: '--intensity-interval',
    glossaryTerm: '最大摄氧量强度',
    example: [easy(2.5), { zone: 'Z5', distanceKm: 1, repeat: 5, recovery: jog(0.4) }, easy(1.5)],
    paragraphs: [
      {
        heading: '练什么',
        text: '把心肺推到接近上限，再慢跑着歇一会儿，重复几次。分成几段跑，加起来的快跑时间比一口气冲到底多得多。',
      },
      {
        heading: '为什么不常有',
        text: '它见效快，也最累人。一周一次就够，前后都要有轻松的日子。',
      },
      {
        heading: '跑起来什么感觉',
        text: '呼吸很重，说不出话，但每一组都跑得一样快。第一组觉得还有余力，最后一组刚好跑完，就是跑对了。',
      },
    ],
  },
  {
    id: 'speed',
    title: '重复跑 / 加速跑',
    colorVar: '--intensity-speed',
    glossaryTerm: '重复跑',
    example: [easy(3), { zone: 'Z6', distanceKm: 0.3, repeat: 8, recovery: jog(0.3) }, easy(1.5)],
    paragraphs: [
      {
        heading: '练什么',
        text: '练步子：又快又放松，落地干脆。跑姿变好以后，慢跑也更省力。',
      },
      {
        heading: '为什么安排它',
        text: '总是慢跑，腿会忘记怎么快。轻松跑末尾加几个一百米，就能提醒它，又几乎不累。',
      },
      {
        heading: '跑起来什么感觉',
        text: '像小时候追着玩：快，但肩膀和脸是松的。每次都歇够了再跑下一次，喘着气硬接就练偏了。',
      },
    ],
  },
  {
    id: 'recovery',
    title: '恢复跑',
    colorVar: '--intensity-recovery',
    glossaryTerm: '恢复强度',
    example: [{ zone: 'Z1', distanceKm: 6 }],
    paragraphs: [
      {
        heading: '有什么用',
        text: '让血流动起来，腿不那么僵。它不是为了变快，是为了让下一次重点课跑得好。',
      },
      {
        heading: '为什么安排它',
        text: '通常排在用力的第二天。它比休息多一点活动，又不增加多少疲劳。',
      },
      {
        heading: '跑起来什么感觉',
        text: '比你想的还要慢，慢到有点不好意思。跑完应该比出门时舒服；越跑越累，就走回家。',
      },
    ],
  },
  {
    id: 'strength',
    title: '力量',
    glossaryTerm: '力量训练',
    paragraphs: [
      {
        heading: '练什么',
        text: '练腿、臀和腰腹，让身体每一步都稳得住。后半程跑姿不散，靠的就是它。',
      },
      {
        heading: '为什么安排它',
        text: '跑步的伤大多来自撑不住的那一环。每周一两次，每次半小时，就能少很多麻烦。',
      },
      {
        heading: '练起来什么感觉',
        text: '每组做完还能再来两三个，动作从头到尾不变形。第二天有点酸很正常，关节疼就要停。',
      },
    ],
  },
  {
    id: 'week',
    title: '怎么看自己的课表',
    paragraphs: [
      {
        heading: '先看颜色',
        text: '每种强度有自己的颜色，块越高越用力，越宽跑得越长。画着斜线的是还没跑的，跑完就填满了。',
      },
      {
        heading: '用力和轻松交替',
        text: '重点课之间总隔着轻松的日子或休息日。要挪动一节课，别让两节重点课挨在一起。',
      },
      {
        heading: '这一周为什么这样排',
        text: '每周都有自己的主题，说的是这周最想练到什么。时间不够时，先保住重点课，其余的可以少跑。',
      },
      {
        heading: '跟不上怎么办',
        text: '先慢下来，再缩短，实在不行就跳过，落下的不用补。点开那节课可以问教练，他会按你的情况改。连着几天都很累，就多歇一天。',
      },
    ],
  },
]
