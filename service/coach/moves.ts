/** The movements that the coach shows, in the order in which he names them */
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
]

export const movesShown = () =>
  MOVES.map((move) => ({ demo: { kind: 'strength_move', matched: 'found', ...move } }))
