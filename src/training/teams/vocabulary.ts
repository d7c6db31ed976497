import { computed } from 'vue'
import { usePreference } from '@/lib/account/preferences'

/**
 * Some terms have two names: a plain one, and one from martial-arts fiction for runners who chose those. The service
 * knows only the plain ones.
 */
interface SectTerm {
  sect: string
  plain: string
  /** One line that explains the themed word. */
  use: string
  /** Other plain names */
  aliases?: readonly string[]
}

const terms = {
  jianghu: { sect: '江湖', plain: '群组', use: '你加入的门派和道友都在这里', aliases: ['群组页'] },
  sect: {
    sect: '门派',
    plain: '团队',
    use: '一起训练的跑团，掌门可以给大家排任务',
    aliases: ['跑团', '队伍'],
  },
  friend: { sect: '道友', plain: '好友', use: '互相关注的跑友，可以传书、一起约跑' },
  dm: { sect: '传书', plain: '私聊', use: '和道友一对一发消息', aliases: ['私信'] },
  owner: {
    sect: '掌门',
    plain: '群主',
    use: '门派的创建人，管理一切，也能解散门派',
    aliases: ['队长'],
  },
  admin: {
    sect: '长老',
    plain: '管理员',
    use: '帮掌门管事的人：排任务、管成员、看授权给他的伤病',
    aliases: ['教练'],
  },
  member: { sect: '弟子', plain: '成员', use: '门派里的人', aliases: ['队员'] },
  teammate: { sect: '同门', plain: '队友', use: '同一个门派里的其他人' },
  group: {
    sect: '功法',
    plain: '训练组',
    use: '门派里按水平分的训练组，同一功法的人练同一份课',
    aliases: ['分组'],
  },
  groupRun: { sect: '结伴同修', plain: '一起跑', use: '同一时间同一地点跑的几次训练，自动归到一起' },
  feed: { sect: '修行动态', plain: '训练动态', use: '同门最近练了什么' },
  segment: { sect: '秘境', plain: '赛段', use: '一段固定路线，跑过的人按用时排行' },
  discover: { sect: '寻访门派', plain: '发现跑团', use: '看看哪些门派在招人' },
  recruit: {
    sect: '开山收徒',
    plain: '编辑招募',
    use: '写招募说明，让别人找到你的门派',
    aliases: ['招募'],
  },
  joinRequest: {
    sect: '入门申请',
    plain: '加入申请',
    use: '想加入门派的人发来的申请，掌门和长老处理',
  },
  friendRequest: { sect: '道友申请', plain: '好友申请', use: '想加你为道友的人发来的申请' },
  createSect: { sect: '开宗立派', plain: '创建团队', use: '建一个新门派，你就是掌门' },
  joinSect: { sect: '拜入山门', plain: '加入团队', use: '用邀请码或申请加入一个门派' },
  injury: {
    sect: '伤势',
    plain: '伤病记录',
    use: '记下哪里疼、能不能练；状态（照常练、减量练、停练、已恢复）保持白话',
    aliases: ['伤病'],
  },
  library: {
    sect: '藏经阁',
    plain: '资料库',
    use: 'AI 回答时查的训练与康复资料',
    aliases: ['知识库'],
  },
  source: { sect: '典出', plain: '资料出处', use: '这句话出自哪份资料', aliases: ['出处'] },
  warning: {
    sect: '凶兆',
    plain: '需要就医的症状',
    use: '休息也疼、夜里疼、发麻、走路都疼这类，要先看医生',
    aliases: ['就医信号'],
  },
  stamina: {
    sect: '体力',
    plain: '体力储备',
    use: '按最近的训练和恢复估的今天的体力储备，只描述，不替你决定练不练',
  },
} satisfies Record<string, SectTerm>

export type SectTermKey = keyof typeof terms
export const SECT_TERMS: Readonly<Record<SectTermKey, SectTerm>> = terms

/** Only the system's own titles; what people wrote stays as it is. */
const SECT_NOTIFICATION_TITLES = new Map([
  ['团队邀请', '门派邀请'],
  ['团队加入申请', '入门申请'],
  ['新成员加入', '新弟子入门'],
  ['队员状态', '弟子状态'],
  ['队员临时调整了训练计划', '弟子临时调整了训练计划'],
  ['新的训练动态', '新的修行动态'],
  ['推荐赛段', '推荐秘境'],
  ['这周你的赛段', '这周你的秘境'],
  ['好友申请', '道友申请'],
  ['好友申请已通过', '道友申请已通过'],
  ['伤病记录', '伤势'],
])

const ROLE_KEYS = new Map<string, SectTermKey>([
  ['群主', 'owner'],
  ['管理员', 'admin'],
  ['成员', 'member'],
])

export const sectTermName = (key: SectTermKey, plain: boolean): string =>
  SECT_TERMS[key][plain ? 'plain' : 'sect']

/** For texts to others, who may know only the plain names */
export function sectTermWithPlain(key: SectTermKey, plain: boolean): string {
  const term = SECT_TERMS[key]
  return plain ? term.plain : `${term.sect}（${term.plain}）`
}

/** For the popup that explains a themed word */
export function describeSectTerm(key: SectTermKey) {
  const { sect, plain, use } = SECT_TERMS[key]
  return { title: sect, subtitle: `原名「${plain}」`, text: use }
}

export function sectNotificationTitle(title: string | null | undefined, plain: boolean): string {
  if (!title) return ''
  return (!plain && SECT_NOTIFICATION_TITLES.get(title)) || title
}

/** Terms as the runner chose to read them, plain by default */
export function useSectTerms() {
  const isThemed = usePreference('sectNames', (stored) => stored === true)
  const plain = computed(() => !isThemed.value)
  const name = (key: SectTermKey) => sectTermName(key, plain.value)
  return {
    plain,
    name,
    /** Texts other than the three plain role words stay as they are. */
    roleName(role: string) {
      const key = ROLE_KEYS.get(role)
      return key ? name(key) : role
    },
    notificationTitle: (title: string | null | undefined) => sectNotificationTitle(title, plain.value),
    outsider: (key: SectTermKey) => sectTermWithPlain(key, plain.value),
    setPlain: (wanted: boolean) => void (isThemed.value = wanted ? null : true),
  }
}
