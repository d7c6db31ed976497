import { trimmedText } from '@/lib/checks'
import { plainSessionText } from '@/training/session/display'
import { intensityText } from '@/training/workout/tree'
import { structureText, taskTargetText } from '@/training/workout/targets'
import { isGroup, type EditorNode } from './nodes'

export const inputTextOf = (event: Event) => (event.target as HTMLInputElement | HTMLTextAreaElement).value

/** The coach stores some descriptions as JSON. They are shown as text, and stay JSON until the runner edits them. */
export const shownDescription = ({ description }: EditorNode): string =>
  /^\s*\{/.test(description ?? '') ? plainSessionText(description) : (description ?? '')

export function nodeTitle(node: EditorNode): string {
  const kind = isGroup(node) ? '训练组' : '单项任务'
  const name = trimmedText(node.name)
  return name ? `${kind} · ${name}` : kind
}

export function nodeSummary(node: EditorNode): string {
  if (!isGroup(node)) {
    const count = node.trainingTargets.length
    return count ? `已设 ${count} 项` : '未设目标'
  }
  return node.children.length ? `${node.repeatance} 组 · ${node.children.length} 项` : '还是空的'
}

/** 6 × (1 公里 + 恢复 400 米), for a row whose fields aren't shown */
export const nodeContent = (node: EditorNode): string =>
  isGroup(node)
    ? (structureText(node) ?? '')
    : [taskTargetText(node), intensityText(node)].filter(Boolean).join(' · ')
