/*
 * Picks strength movements from a fixed list and wraps each as a demo for a card. The movements
 * come from the wording of the question, and a question that names none still gets an answer.
 */
import type { Glance } from '../../figures/glance.ts'

/** The movements that the coach can show, in the order in which he names them */
const MOVES = [
  {
    moveKey: 'bodyweight-squat',
    name: '深蹲',
    equipment: '徒手',
    bodyPart: '大腿、臀',
    cues: ['脚与肩同宽，脚尖略朝外', '臀往后坐，膝盖跟着脚尖走', '蹲到不晃为止，用脚跟站起来'],
  },
  {
    moveKey: 'single-leg-rdl',
    name: '单腿硬拉',
    equipment: '徒手或哑铃',
    bodyPart: '大腿后侧、臀',
    cues: ['站的那条腿微屈，髋往后送', '后腿和背一条线，骨盆不往外翻', '大腿后侧拉紧了就回来'],
  },
  {
    moveKey: 'calf-raise',
    name: '提踵',
    equipment: '台阶',
    bodyPart: '小腿',
    cues: ['前脚掌踩实，慢慢踮到顶', '停一秒，再慢慢放到台阶以下'],
  },
  {
    moveKey: 'glute-bridge',
    name: '臀桥',
    equipment: '徒手',
    bodyPart: '臀',
    cues: ['脚跟踩在膝盖下面', '先夹臀再抬，肩、髋、膝一条线', '腰发酸就放低一点'],
  },
  {
    moveKey: 'plank',
    name: '平板支撑',
    equipment: '徒手',
    bodyPart: '躯干',
    cues: ['手肘在肩膀正下方', '肋骨往下收，腰不塌', '一抖就停，别硬撑'],
  },
  {
    moveKey: 'forward-lunge',
    name: '弓步',
    equipment: '徒手',
    bodyPart: '大腿、臀',
    cues: ['步子迈大一点，身子直着往下', '前脚跟踩住地，把自己推回来'],
  },
]
/**
 * The fallback takes this many from the top of the list, so reordering MOVES changes what is shown
 * by default.
 */
const USUAL = 3

/**
 * Looks for the exact name anywhere in the text. 提踵和深蹲怎么做 gives both, but 深蹲 first, because the
 * order is that of the list and not of the question.
 */
const movesNamed = ({ parsed }: Glance) => MOVES.filter(({ name }) => parsed.text.includes(name))

/** The movements that the question names, else the first three */
export function strengthMoveDemos(glance: Glance) {
  const named = movesNamed(glance)
  const shown = named.length ? named : MOVES.slice(0, USUAL)
  return shown.map((move) => ({ demo: { kind: 'strength_move', matched: 'found', ...move } }))
}
