/*
 * Tells the runner who can see their health data and their training, and where to change that.
 * Both tellers read the present sharing, join the names of the teams let in, and choose the
 * wording by what is asked: a change, who sees it, or a plain yes or no. An empty join means that
 * no team is let in, and the tests rely on that. shownTellers hands the two out by key.
 */
import type { Glance } from '../../figures/glance.ts'
import { friendSettings } from '../../friendships.ts'
import { injurySharing, nightSharing } from '../../sight/health-sharing.ts'
import { trainingSharing } from '../../sight/training-sharing.ts'
import type { Tellers } from './tellers.ts'

/** Who sees the runner's training, and which teams how their body is */

const WANTS_CHANGE = /怎么|在哪|哪里|不想|不让|别让|别给|别看|藏|关掉|瞒|能不能(别|不)/
/** 怎么让别人看到我的 PB wants the opposite. */
const WANTS_SHOWN = /^(?!.*(不|别|藏|关|瞒|只)).*(让.{1,8}看(到|见)?|给.{1,6}看|公开)/
const SWITCH = '「个人设置」的「隐私」里，「谁能看到我的身体状况」'
const ONLY_FRIENDS = /只.{0,3}(好友|朋友)/
const PRIVACY = '「个人设置」的「隐私」里'

const named = (teams: readonly { teamName: string }[]) =>
  teams.map(({ teamName }) => `「${teamName}」`).join('和')

function bodyShown({ world, userId, question }: Glance): string[] | null {
  // These belong to neither kind of sharing, so the question is left without an answer here.
  if (/体重|身高|生日/.test(question)) return null
  const isOfNights = /睡|心率|hrv/i.test(question)
  const { teams } = isOfNights ? nightSharing(world, userId) : injurySharing(world, userId)
  const what = isOfNights ? '睡眠和心率' : '伤病'
  const open = named(teams.filter(({ shared }) => shared))
  if (!open) return [`看不到，你的${what}没有给任何队看。`, `要给谁看，在${SWITCH}，按队分别打开。`]
  if (WANTS_CHANGE.test(question))
    return [`能，在${SWITCH}，把${open}关上就行。`, '关上以后，他们马上就看不到了。']
  if (/^谁|谁(都|能|会|可以)?看/.test(question))
    return [`${open}的人看得到，你把${what}给了他们看。`, `[做：不想给看，在${SWITCH}，把它关上]。`]
  return [`看得到，你把${what}给了${open}看。`, `[做：不想给看，在${SWITCH}，把它关上]。`]
}

/** 别人能看到我的跑步记录吗 */
function trainingShown({ world, userId, question }: Glance): string[] {
  const teams = trainingSharing(world, userId)
  // FULL and MATCHED teams are kept apart because the last answer promises all of the training for
  // one and only part of it for the other.
  const [full, some] = (['FULL', 'MATCHED'] as const).map((level) =>
    named(teams.filter((team) => team.level === level)),
  )
  const toFriends = friendSettings(world, userId).friendsCanSeeTraining
  const friends = `好友${toFriends ? '看得到' : '看不到'}`
  const open = [full, some].filter(Boolean).join('和')
  const isOfFriends = /好友/.test(question) && !/队/.test(question)
  // This has to come before WANTS_CHANGE: 怎么让队友看到 also holds 怎么 and would otherwise be told how to
  // hide the training.
  if (WANTS_SHOWN.test(question))
    return [
      `在${PRIVACY}打开，每个队和好友分开选。`,
      open ? `现在${open}看得到，${friends}。` : `现在队里看不到，${friends}。`,
    ]
  // When no team is let in, open is empty and the step about teams drops out of the sentence.
  if (ONLY_FRIENDS.test(question))
    return [
      `能，在${PRIVACY}，${open && `把${open}选成「不可见」，再`}打开「好友可看我的训练」。`,
      '好友是全部一起开，挑不了人。',
    ]
  // If neither teams nor friends see anything there is nothing to close, and the answers further
  // down say so.
  if (WANTS_CHANGE.test(question) && (open || toFriends))
    return [
      `在${PRIVACY}，${[open && `把${open}选成「不可见」`, toFriends && '关上「好友可看我的训练」'].filter(Boolean).join('，再')}。`,
      '只想藏一次，打开那次跑步，点「改为仅自己可见」。',
    ]
  if (isOfFriends)
    return [`${toFriends ? '看得到' : '看不到'}，「好友可看我的训练」你${toFriends ? '开着' : '没有打开'}。`]
  if (!open)
    return [
      toFriends ? '只有好友看得到你的训练。' : '看不到，你的训练现在只有你自己看得到。',
      `要给谁看，在${PRIVACY}打开。`,
    ]
  return [
    full
      ? `${/谁/.test(question) ? '' : '看得到，'}${full}的人能看你的全部训练，${friends}。`
      : `只看得到一部分，${some}的人能看跟队里活动有关的，${friends}。`,
    `[做：不想给看，在${PRIVACY}按队选「不可见」]。`,
  ]
}

export const shownTellers: Tellers = { 'body-shown': bodyShown, 'training-shown': trainingShown }
