/*
 * Tells from tool names and reply texts which kinds of rich content a turn held, which in turn
 * decides the reasons offered for a rating.
 */
import { toolGroupOf } from '../../process/tools'
import type { Turn } from '../turns'
import type { RichContentKind } from './rating'

/**
 * Matches the separator row of a Markdown table, such as |---|:-:|, so a line that merely contains
 * pipes isn't enough.
 */
const TABLE = /^[ \t]*\|(?:[ \t]*:?-+:?[ \t]*\|)+/m
const PLANS = /Plan|SingleSession/

/** What a turn held besides words */
export function richContentIn({ question, replies, work }: Turn): RichContentKind[] {
  // A message may name its own tool or list calls; both count.
  const tools = work.flatMap(({ toolName, toolCalls }) => [
    toolName ?? '',
    ...(toolCalls ?? []).map(({ name }) => name),
  ])
  const held: Record<RichContentKind, boolean> = {
    chart:
      tools.some((name) => toolGroupOf(name) === 'chart') ||
      replies.some(({ content }) => content.includes('training-chart-')),
    table: replies.some(({ content }) => TABLE.test(content)),
    image: Boolean(question?.attachments),
    plan: tools.some((name) => toolGroupOf(name) === 'draft' && PLANS.test(name)),
  }
  return (['chart', 'table', 'image', 'plan'] as const).filter((kind) => held[kind])
}
