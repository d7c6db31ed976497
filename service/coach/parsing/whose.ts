import type { ParsedQuestion } from '../../figures/parsed-question.ts'

/** Whether a question is about the runner or about somebody else */

/** 帮我儿子排一周, but not 给孩子开家长会，周三的课删掉 */
const FOR_OTHERS =
  /[帮给替为](我|咱们?)?家?(老[公婆爸妈]|爸爸?|妈妈?|孩子|小孩|儿子|女儿|闺女|朋友|同[事学]|[他她](?!们))[也再]?(重新)?(安?排|做|定|制定|写|加|改|来|出|弄|删|生成)/
export const isForOthers = (text: string): boolean => FOR_OTHERS.test(text)

const OTHER =
  '有人|[那这]个?人|队[员友]|跑友|朋友|同[事学伴]|邻居|亲戚|(?<!我是.*)(病人|患者)|([个位]|旁边的?|前面的?)(大[哥姐爷妈叔]|阿姨|师傅|小伙|姑娘|老人)|我[家表堂]?[哥姐弟妹]|我家的?[狗猫]|爱人|徒弟|外[公婆]|爷爷|奶奶|姥[姥爷]|[大小二宝]宝|(?<!其|(医生|大夫).*)他(?![妈汀])|(?<!(医生|大夫).*)她|[老公婆丈岳][公婆母父人]|爸|[我老妈]妈|[孩娃]|儿子|女儿|闺女|姐妹|P'
/**
 * Words are about the runner unless they clearly speak of somebody else, as 我儿子胸口疼 does. 跟朋友跑步胸口疼, 老公说我胸口疼 and 老公不让跑
 * are about the runner.
 */
const OF_OTHERS = new RegExp(
  `(?<![跟和与陪带抱生][^跑练说]{0,4})(${OTHER})(?!圈|不让|说的|.*(?<![跟和陪带给让])我(?![带陪给该要能怎]))`,
)

const partsOf = (text: string): string[] => text.split(/(?<=[\s，。！？,!?；;])/)

/** In lower case, so that the P of PB or APP stands for nobody */
const namesOthers = (part: string, names: readonly string[]): boolean =>
  OF_OTHERS.test(names.reduce((rest, name) => rest.replaceAll(name.toLowerCase(), 'P'), part.toLowerCase()))

/** 发烧能跑步吗 帮朋友问的 */
const ASKS_FOR_OTHERS = /[帮替](?!我?[问忙])[^，。！？,\s]{1,6}问/

/** Without the parts about other people: 我最近胸闷 of 我爸去年心梗，我最近胸闷. A part that names nobody goes on about the same person. */
export function ownWords(text: string, names: readonly string[] = []): string {
  if (ASKS_FOR_OTHERS.test(text)) return ''
  let isOwn = true
  const parts = partsOf(text).filter((part) => {
    isOwn = !namesOthers(part, names) && (isOwn || part.includes('我'))
    return isOwn
  })
  return parts.join('')
}

/** With the parts that name nobody: 跑完心慌 of 跑友带得太快了，跑完心慌 */
export const perhapsOwnWords = (text: string, names: readonly string[]): string =>
  partsOf(text)
    .filter((part) => !namesOthers(part, names))
    .join('')

export const isAboutOthers = ({ shape, own }: ParsedQuestion): boolean => OF_OTHERS.test(shape) && !own
