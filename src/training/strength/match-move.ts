/*
 * Finds the demonstrated move for a freely written exercise name. The whole text, its cleaned form
 * and the parts between separators are looked up in that order; failing those, a known name inside
 * the cleaned text counts if just modifiers surround it.
 */
import { trimMatching } from '@/lib/typed-text'
import { coachMoveNameIndex, type CoachMove } from './coach-moves'

export type { CoachMove }

const BRACKETS = /[(（][^)）]{0,99}[)）]/g
const PER_SIDE = /每侧|每边|左右各|双侧|单侧各|各侧/g
const TRAILING_WORD = /(?:保持|停顿|热身|练习)$/
const OUTER_SIGNS = /[\s·\-—:：]/
const SEPARATORS = /[或/／、]/
/** These words don't change the move that they describe. */
const MODIFIERS =
  /站姿|单臂|负重|哑铃|杠铃|壶铃|弹力带|徒手|自重|慢速|交替|动态|静态|单侧|双侧|左右|原地|简易|进阶|改良|离心|等长|轻负重|轻量|标准|基础|传统|加强/g

/**
 * Longest first, so that 单腿臀桥 is tried before the 臀桥 inside it.
 */
const longestNamesFirst = [...coachMoveNameIndex.keys()].sort((one, other) => other.length - one.length)

/** The move that an exercise name stands for, even with additions: 哑铃保加利亚分腿蹲（每侧） */
export function matchCoachMove(name: string | null | undefined): CoachMove | null {
  const text = name?.trim().toLowerCase()
  if (!text) return null
  const cleaned = cleanExerciseName(text)
  // Parts are cleaned a second time: 平板支撑保持： first loses its colon, then 保持.
  const names = [text, cleaned, ...cleaned.split(SEPARATORS).map(cleanExerciseName)]
  const known = names.find((candidate) => coachMoveNameIndex.has(candidate)) ?? containedName(cleaned)
  return coachMoveNameIndex.get(known ?? '') ?? null
}

const containedName = (text: string) =>
  longestNamesFirst.find(
    (name) => name.length > 1 && text.includes(name) && isModifierRemainder(text.replace(name, '')),
  )

const cleanExerciseName = (text: string) =>
  trimMatching(
    OUTER_SIGNS,
    text.replace(BRACKETS, '').replace(PER_SIDE, '').trim().replace(TRAILING_WORD, ''),
  ).toLowerCase()

/**
 * 弹力带 臀桥 without 臀桥 leaves a modifier and passes; 深蹲跳跃 without 深蹲 leaves 跳跃 and fails.
 */
const isModifierRemainder = (text: string) => text.replace(MODIFIERS, '').replace(/[\s·\-—]/g, '') === ''
