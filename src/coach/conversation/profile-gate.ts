import { readOnce } from '@/lib/requests/read'
import { athleteProfileApi, profileKey } from '@/lib/api/profile'

const ABOUT_PLANS =
  /训练计划|生成.{0,40}计划|备赛|比赛|马拉松|半马|10k|5k|pb|目标成绩|周期|课表|跑步计划|计划调整/i

/** Advice on plans and races depends on the profile. If the profile can't be read, the question is sent anyway. */
export async function needsProfile(question: string): Promise<boolean> {
  if (!ABOUT_PLANS.test(question)) return false
  try {
    const profile = await readOnce(profileKey, athleteProfileApi.getCurrentProfile)
    return profile?.profileCompleted !== true
  } catch {
    return false
  }
}
