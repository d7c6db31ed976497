/** Limits for what a team may write in its search for members */
export const TEAM_RECRUITMENT_LIMITS = { city: 40, contact: 60, pitch: 200, tag: 12, tagCount: 4 } as const

export const TEAM_RECRUITMENT_TAG_SUGGESTIONS = [
  '新手友好',
  '进阶提速',
  '5 公里',
  '10 公里',
  '半马',
  '全马',
  '越野',
  '晨跑',
  '夜跑',
  '周末长距离',
  '校园跑团',
  '有教练带',
] as const
