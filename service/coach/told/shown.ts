import type { Glance } from '../../figures/glance.ts'
import { injurySharing, nightSharing } from '../../sight/health-sharing.ts'
import type { Tellers } from './tellers.ts'

/** Which teams see how the runner's body is */

const WANTS_CHANGE = /怎么|在哪|哪里|不想|不让|别让|别给|别看|藏|关掉|瞒|能不能(别|不)/
const SWITCH = '「个人设置」的「隐私」里，「谁能看到我的身体状况」'

function bodyShown({ world, userId, question }: Glance): string[] | null {
  if (/体重|身高|生日/.test(question)) return null
  const isOfNights = /睡|心率|hrv/i.test(question)
  const { teams } = isOfNights ? nightSharing(world, userId) : injurySharing(world, userId)
  const what = isOfNights ? '睡眠和心率' : '伤病'
  const open = teams.filter(({ shared }) => shared).map(({ teamName }) => `「${teamName}」`)
  if (!open.length) return [`看不到，你的${what}没有给任何队看。`, `要给谁看，在${SWITCH}，按队分别打开。`]
  if (WANTS_CHANGE.test(question))
    return [`能，在${SWITCH}，把${open.join('和')}关上就行。`, '关上以后，他们马上就看不到了。']
  return [`看得到，你把${what}给了${open.join('和')}看。`, `[做：不想给看，在${SWITCH}，把它关上]。`]
}

export const shownTellers: Tellers = { 'body-shown': bodyShown }
