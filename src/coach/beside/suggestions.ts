/*
 * Offers ready-made questions for the page beside which the coach stands, and a one-line hint on
 * what his answers draw on. Two tables of the same shape hold the questions, one on general
 * training knowledge and one on the runner's own records. The answer mode picks the table, then
 * the surface picks the row.
 */
import type { Surface } from './surface'

/** Suggested questions, by page, and by whether the coach is to look at the runner's own training */

export type AnswerMode = 'personal' | 'knowledge'
interface Suggestion {
  label: string
  prompt: string
}
/**
 * `home` is required because askSuggestionsFor falls back to it. Any other surface can be left out
 * without leaving the runner with an empty list.
 */
type Suggestions = { home: readonly Suggestion[] } & Partial<Record<Surface, readonly Suggestion[]>>

const KNOWLEDGE_ASK_SUGGESTIONS: Suggestions = {
  home: [
    { label: '恢复跑多慢？', prompt: '恢复跑怎么控强度、避免跑快？' },
    { label: '阈值跑 vs 临界配速', prompt: '阈值跑和临界配速在刺激与安排上有什么区别？' },
  ],
  training: [
    { label: '重复跑 vs 摄氧量训练', prompt: '重复跑和最大摄氧量训练怎么按分段、恢复和目的区分？' },
    { label: '短间歇何时算阈值？', prompt: '短间歇在什么情况下算阈值训练，而不是最大摄氧量训练？' },
  ],
  calendar: [
    { label: '强度课间隔多久？', prompt: '同周两次强度课一般间隔多久？' },
    { label: '长距离后怎么恢复？', prompt: '长距离后怎么恢复，什么信号说明还不能上强度？' },
  ],
  plan: [
    { label: '比赛日怎么定？', prompt: '距离比赛多久开始排课合适？' },
    { label: '每周练几天合适？', prompt: '多周课表每周练几天，怎么按水平和恢复来定？' },
  ],
  groups: [
    { label: '团队间歇怎么分组？', prompt: '能力不同的跑者一起练间歇，怎么分组和定恢复？' },
    { label: '合跑怎么不互相带快？', prompt: '团队轻松跑怎么控强度，避免互相带快？' },
  ],
  activity: [
    { label: '这堂课主要刺激什么？', prompt: '怎么从工作段、配速和恢复判断主要生理刺激？' },
    { label: '组间恢复怎么改性质？', prompt: '组间恢复长短和方式怎么改变阈值、摄氧量与重复跑性质？' },
  ],
}

const PERSONAL_ASK_SUGGESTIONS: Suggestions = {
  home: [
    { label: '今天怎么练？', prompt: '结合近期训练和恢复，今天适合练什么？' },
    { label: '近期负荷偏重吗？', prompt: '查我近两周训练，看是否连续负荷过高或恢复不足。' },
  ],
  training: [
    { label: '总结最近四周', prompt: '总结近四周练了什么、负荷变化及最该调的一项。' },
    { label: '查主要强度课', prompt: '找出近四周主要强度课，判断课间恢复是否充分。' },
  ],
  calendar: [
    { label: '查本周安排', prompt: '结合近期训练与本周安排，检查强度分布和恢复间隔。' },
    { label: '调接下来三天', prompt: '结合已完成训练，给出接下来三天的调整建议。' },
  ],
  plan: [
    { label: '按我情况排几周？', prompt: '结合近期跑量和恢复，到比赛日排几周、每周练几天合适？' },
    { label: '排课还缺什么？', prompt: '按我的档案和近期记录，排课前还缺哪些信息？' },
  ],
  groups: [
    { label: '团队课完成怎样？', prompt: '结合我的记录，看近期团队课完成度与注意点。' },
    { label: '下次团队课怎么跑？', prompt: '结合当前状态，给下次团队训练执行建议。' },
  ],
  activity: [
    { label: '分析这次训练', prompt: '分析这次课的主要刺激、执行质量与后续影响。' },
    { label: '练完怎么安排？', prompt: '结合这次训练和近期负荷，建议未来两天怎么练。' },
  ],
}

export function askSuggestionsFor(surface: Surface, mode: AnswerMode): readonly Suggestion[] {
  const suggestions = mode === 'knowledge' ? KNOWLEDGE_ASK_SUGGESTIONS : PERSONAL_ASK_SUGGESTIONS
  // A surface without a row gets the home questions of the same mode, so a knowledge question is
  // never swapped for one that reads the runner's records.
  return suggestions[surface] ?? suggestions.home
}

/**
 * `hasContext` makes no difference in knowledge mode, whose hint says that personal records aren't
 * read.
 */
export function askModeHint(mode: AnswerMode, hasContext: boolean): string {
  if (mode === 'knowledge') return '查训练知识，不读个人记录'
  return hasContext ? '结合当前页与训练记录' : '结合你的记录与课表'
}
