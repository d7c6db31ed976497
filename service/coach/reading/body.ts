/*
 * Turns a runner's free Chinese text about the body into small answers: a place on the body map, a
 * score, the course of a hurt, a bad night, fever or illness. It is all pattern matching, so the
 * work lies in the order of the tests and in what is cut out first: denied symptoms before the
 * course of a hurt is judged, other people's ailments before illness is. The patterns with the g
 * flag go only to replaceAll; those given to test or exec have none, so no match position is
 * carried from one call to the next. Where nothing fits, the readers return null or false.
 */
import { injurySpots } from '../../../src/training/body/sites.ts'

/** How the body is, as far as a runner tells it: how a sore place is doing, and whether somebody is ill */

/** 不红不肿, 也没麻, 走路不疼, 不疼 就是沉: what is denied isn't there. */
const DENIED =
  /(也|都|倒|又|并)?(不|没有?)(怎么|太)?疼(?=[\s，,]*(就是|只是|光是|单纯))|(也|都|又|并)?(不|没有?)(发?[红肿烫热麻青瘸]|打软|卡住)+|(肚子|走路|走着|平地|上楼|下楼|上下楼|按着|夜里|胸口?|心口|头)(也|都|已经)?不(疼|闷|晕)(?![了的])/g
/**
 * Cuts denied symptoms out, so that the 肿 in 不红不肿 can't count as a hurt. 走路不疼 goes too, but 走路不疼了
 * stays, because 了 tells of a change that BETTER has to see. A plain 不疼 is cut only where 就是, 只是
 * or the like follows.
 */
export const withoutDenied = (text: string): string => text.replaceAll(DENIED, '')

/**
 * A bare 疼 matches here, even inside 不疼了. So a match proves a hurt only once the denied phrases
 * are cut and the patterns for recovery have been tried. The lookbehinds keep out fears and
 * habits, as in 怕受伤 or 容易受伤, and stiffness after sitting or of the whole body.
 */
const HURTS =
  /疼|落枕|伤(还)?没(养)?好|带伤|使不上(劲|力)|(膝盖?|腰|腿|脚踝?)不(太)?(好(?!意)|舒服|对劲)|(膝盖?|胯骨?|髋|跟腱|脚踝|足底|胫骨|腰).{0,4}酸|(臀中?肌?|屁股|足弓|脚弓|脚踝|脚腕|胯|髋).{0,9}酸|闪(了|着|到)(腰|背)|(腰|背)闪|刺痛|(?<!眼皮|眼睛|脸)肿|拉伤|扭(伤|了|到)|崴|(?<![会怕防免易])受伤|(?<![会怕])伤了(?![心神脑])|老伤|旧伤|(?<!坐.{0,14}|(身体|身子|浑身|全身|人).{0,4})(发紧|僵)|疙瘩|鼓包|硬块|膝.{0,6}胀|拉了一下|抻|(跟腱|小腿|大腿|腘绳|膝盖?|足底|髂胫束).{0,6}紧|跟腱.{0,4}硬/
/**
 * Says that the hurt is gone or much less. 好了没 and 好了吗 are questions and don't match on their 好了.
 * Some half recoveries do match, such as 基本好了, so EASES has to be tried before this one.
 */
const BETTER =
  /好多了|不疼了|(一点|完全|已经)(都|也)?不疼(?!的)|没事了|(?<![没还])好了(?!没|吗)|痊愈|彻底好|完全好|全好|恢复好了/
/**
 * Less than before, but not over: 好了一半, 没那么疼, 只剩两分. It overlaps with BETTER on phrases that
 * contain 好了, and courseOf settles that by asking this one first.
 */
const EASES =
  /好些了|不(怎么|咋|太)疼了|好一?点了?|好了(一?点|些|[一大]半|[五六七八九]成)|(差不多|快|基本)好了|(基本|几乎|差不多)(上)?(都)?不疼了?|轻(多|一?点|些)?了|没(那么|以前|之前).{0,3}疼|见轻|好转|没(什么)?感觉(了|$)|(只|就)(有|剩).{0,3}[一二两三123]{1,2}分|消肿了|比(昨天|前天|前几天|上周|之前|早上).{0,3}(好|轻)(?!不)/

/** 好多了 大概2分疼, 小腿今天 4 分; 4 分 30 is a pace. */
const SCORE = /(?<![\d十]|小时|点)(10|[1-9]|[一二两三四五六七八九十])\s?分(?!钟|\s?\d|半|配速|之)/

/** Gone for as long as something lasts, or back the next day */
const COMES_BACK = [
  /(跑开|跑热|热身|活动|走走|走一走|走[几两三]步|揉|按|贴|敷|吃了?药|歇|休息|睡|停|跑完|跑起来|过一?会|热了).{0,8}(就|又|也就)?.{0,2}(不疼了|没事了|好了|好一?点|松了)/,
  /(不疼了|没事了|好了|好多了).{0,12}(又|但|可是|不过|还是|还有|结果|一(跑|走|快|下(?=[楼坡山]|来|去)|蹲|使劲))/,
  /又(疼|犯|肿|紧|不舒服|复发)(?!又)|复发|老毛病|反反复复|时好时坏|好了又/,
]

/**
 * placeNamed reads groups 1, 3 and 4 by position: side, place, part. Group 2 only swallows filler,
 * so 左脚跟腱 gives 左 and 跟腱. The lookahead after 脚 stops that filler from eating the start of 脚跟 or
 * 脚踝. A new capturing group in front of these would shift them; lookarounds don't count.
 */
const PLACE =
  /(左|右|两边|双)?(侧|边|脚(?![踝底背掌趾弓腕脖]|跟(?!腱))|腿)*(膝盖?|跟腱|脚踝|脚底|足底|足弓|脚弓|脚背|脚跟|脚掌|小腿|大腿|胫骨|髋|胯|腹股沟|(?<!直不起)腰|背|腘绳肌|髂胫束|臀|坐骨(?!神经)|脚趾|脚腕|脚脖|手腕|肩膀?|脖子|肋骨?|胳膊|(?<![踮抬勾跺])脚(?!步|感|气|臭)|手(?!表|机|环|感|术|麻))(外侧|内侧|前面|后面|下面)?/

/** As the body map calls it */
const MAPPED: Record<string, string> = {
  脖子: '颈',
  腹股沟: '髋',
  胯: '髋',
  胯骨: '髋',
  肋: '胸肋',
  肋骨: '胸肋',
}
/**
 * The side sits in group 1 when the foot comes before the verb, and in group 4 when it comes
 * after, as in 扭了右脚. Hence the reader has to look at both.
 */
const TWISTED = /(左|右)?脚.{0,3}(崴|扭)|(崴|扭).{0,3}(左|右)?脚/

/** 脚后跟那根筋 is no heel. */
const TENDON = /(脚?后?跟|脚后头?|脚脖子?后[面头])(上[面头]的?|后[面头]的?|那儿的?|[那这][根条]|大|的)+筋/g

/** 脚踝扭了，右脚: the side may stand by itself. */
const SIDE_ALONE = /[，,\s]是?(左|右)(?:边|侧|脚|腿)的?(?=[，,\s]|$)/

/** 左跟腱 in 我左脚跟腱早上紧 */
export function placeNamed(told: string): string | null {
  // Has to come before PLACE is tried. 左脚后跟那根筋 becomes 左跟腱; left as it was, PLACE would stop at
  // 左脚.
  const question = told.replaceAll(TENDON, '跟腱')
  // Only the first place in the text counts: 膝盖疼 脚踝也疼 gives 膝盖. Without a match the empty array
  // leaves named undefined and part an empty string.
  const [, ownSide, , named, part = ''] = PLACE.exec(question) ?? []
  // A side right before the place wins. Otherwise one that stands by itself is used, so 脚踝扭了，右脚
  // gives 右, and failing that the side is empty.
  const side = ownSide ?? SIDE_ALONE.exec(question)?.[1] ?? ''
  // Serves the case where no place was found: 昨天崴了，左边 still gives 左脚踝, since 崴 alone is taken for
  // the ankle. 崴泥 is an idiom and is left out. That answer is returned without asking injurySpots.
  const twisted = TWISTED.exec(question)
  // 昨天崴了一下
  if (!named && (twisted || /崴(?!泥)/.test(question))) return `${twisted?.[1] ?? twisted?.[4] ?? side}脚踝`
  // Words that MAPPED doesn't list pass through as they are. Without a named place this stays
  // undefined, and so does bodySite.
  const place = named && (MAPPED[named] ?? named)
  // The parts are joined in the order side, place, part: 左胯外侧 becomes 左髋外侧. Side and part may be
  // empty, the place may not.
  const bodySite = place && side + place + part
  // The name is given back only if injurySpots finds at least one spot for it, so a caller gets
  // null and not a word that the map can't place.
  return bodySite && injurySpots({ bodySite }).length ? bodySite : null
}

/** 老李 */
const BY_SURNAME =
  '老[李王张刘陈杨赵周吴徐孙朱马胡郭何林罗郑梁谢宋唐许韩冯邓曹彭曾田董袁潘蒋蔡余杜叶程苏魏吕丁沈姚卢姜崔钟谭](?![了是])'

/** What a question names: on it hangs which of a script's answers fits. */
export const NAMED = {
  // Where it hurts
  atRib: /肋/,
  atSprain: /崴|(脚|踝).{0,4}(扭|韧带)|扭.{0,4}(脚|踝)/,
  atStrain: /拉伤|拉了|抻/,
  atAchilles: /跟腱|提踵|跟.{0,4}筋/,
  atSole: /足底|脚底|脚心|足弓|脚弓|脚跟|足跟/,
  atAnkle: /踝|脚腕|脚脖/,
  atShin: /胫骨|骨膜|小腿.{0,3}(前|内侧|骨)|迎面骨/,
  atCalf: /小腿/,
  atKnee: /膝|髌|髂胫束|半月板/,
  atOtherKneeSide: /膝.{0,4}(内侧|里面|里头|里边|前面|后面|正面|下面|骨)|髌/,
  atOuterKnee: /膝.{0,4}外|髂胫束/,
  atThigh: /大腿(?!根)|腘绳|股四头/,
  atGlute: /臀|坐骨|梨状/,
  atHip: /髋|胯|腹股沟|大腿根/,
  atBack: /腰|背(?<!脚背)(?!包|着|的|心|水)|脊/,
  atTail: /尾椎|尾巴?骨|骶/,
  atForefoot: /脚掌|脚趾|脚背|跖|大脚|拇趾/,
  atArm: /肩|脖子|颈|手腕|胳膊|手臂|手指|手(?=发?麻)|落枕/,
  atNeck: /颈椎|脖子|落枕/,
  atBelly: /肚子|胃|腹(?!股)/,
  atStomach: /胃/,
  atBone: /骨折|骨裂|应力/,

  // How it hurts, and since when
  atPoint:
    /^(?!.*(拉到|拉伤|抻|肌肉|小腿(?!骨|前|内)|大腿(?!根|骨)|紧)).*(按.{0,6}个(小)?点.{0,4}疼|(一个|有个|固定)点.{0,4}疼|骨头.{0,6}按.{0,4}疼|单腿跳.{0,3}疼)/,
  gradeOne: /(一|1|i|ⅰ)(级|度)|轻度/i,
  gradeTwo: /(二|2|ii|ⅱ)(级|度)|部分撕|中度/i,
  gradeThree: /(三|3|iii|ⅲ)(级|度)|完全(撕|断)/i,
  namesNumb: /麻|过电|发木|窜/,
  givesWay: /打软|发软|突然一软|卡住|伸不直|弯不(下|了)|鼓了?个包/,
  redToe: /(大脚|脚)(趾|指|拇).{0,6}(红|肿)/,
  hotSwelling: /又红又肿|又肿又(热|烫|红)|红肿|肿.{0,4}(发)?(烫|热)/,
  swollenKnee: /膝.{0,6}(肿(?!瘤)|胀|有水)/,
  hurtsAtNight: /疼醒|(夜里|晚上|睡觉|躺).{0,9}疼|疼.{0,4}睡不着/,
  swollenCalf: /小腿.{0,4}肿/,
  limps: /瘸|拐/,
  /** It bears no weight, which may be a broken bone. */
  cannotStep:
    /踩不(下|实|住|了|到)|[着沾落]不了地|[碰沾着踩落]地(就|都).{0,2}[疼痛]得|(?<!能)(不能|不敢|没法|没办法)(着|落|沾|踩|下|受|吃)(地|力|重|劲)|下不了[地床]|站不起来|站不住|站不了|不能站|没法站|受不了力|吃不(了|上|住)(劲|力)/,
  lingers:
    /([4-9]|1\d|[四五六七八九十])周|([两三四五六七八九十\d几]|好几)个?多?月|半年|[一两三几\d]年(?!前)|一个多?月|一直(不|没)好|老不好|一直麻/,
  onlyStiff: /^(?!.*(疼|肿|酸)).*(僵|发紧)/,
  stillSwollen: /(还|仍|没).{0,4}(肿|消)|消了?(一半|一些|一点)/,
  oneSide: /只有|单边|一边|一侧/,
  namesBruise: /青|紫|淤/,
  namesHurt: /伤|肿|崴|扭|疼/,
  oldInjury: /老伤|旧伤/,
  longPast: /以前|上次|上回|去年|前年|[一两三几十\d]年前|小时候|年轻时/,
  clickHurts: /(?<!不|没|没有)疼(?!倒不)/,
  musclesHurt: /疼|酸|没劲/,

  // What may be behind it
  causeRunning: /(跑|练).{0,4}(有关|关系|多了|闹的)|跑量/,
  afterRace: /(半马|全马|马拉松|比赛|越野)(后|完|过)/,
  newShoesWorse: /(换|新|穿).{0,14}(更|反而|越).{0,4}(疼|厉害|严重)/,
  byStretch: /拉伸/,
  drankCoffee: /咖啡|奶茶|浓?茶/,
  /** What is still in the blood the next day */
  drankMuch:
    /[半一两二三]斤|(?<!\d)([3-9]|[三四五六七八九])两|([3-9]|[三四五六七八九十]|好几|一箱)瓶|[一两](整?瓶)(白|红|洋)|喝(得?太?多|大|高|醉|断片|吐|趴|了?不少)|断片|宿醉|大酒|酩酊/,
  breathless: /喘|上不来气|透不过气|气不够|气短|憋气|呼吸困难/,
  hairLoss: /脱发|掉头发|秃|发际线/,
  lacesTooTight: /鞋带.{0,6}(紧|勒)/,
  strapsCut: /肩/,
  causeCalcium: /缺钙|钙/,
  causeShoes: /鞋/,
  causeLong: /太长|跑长|长(跑|距离)|距离|\d{2}公里/,
  causeWeight: /体重|太胖|胖/,
  causeForm: /跑姿|姿势|着地|内旋|摆臂/,
  causeSitting: /久坐|坐(太|着|久)|床|座位|座椅|枕头/,
  whileWalking: /(走着|走路|快走).{0,6}(心率|心跳|1\d\d|一百)|(心率|心跳).{0,6}走(着|路)/,
  saysCramp: /抽/,
  causeWeak: /核心|没力|没劲|力量(不|太)|弱/,
  causeNamed: /是不是(?!因为|跑|太)|是.{1,6}炎吗|炎吧|是不是.{0,4}(伤|裂|炎)|会不会是/,

  // What is asked for
  asksDrink: /喝(点|些)?(什么|啥)/,
  warmsIt: /暖宝宝|热水袋|暖贴/,
  whatToAsk: /问(什么|啥|哪些|点啥|哪几)/,
  canHeal: /(恢复|长(回来|好)|修复|逆转)/,
  wantsFull: /(不用|不必|别|可以不)再?减(量|了)?|恢复正常|正常(练|跑)了/,
  afterOrMorning: /(跑完|当天|当晚).{0,8}还是.{0,8}(早上|第二天|明早)/,
  affectsMeasure: /(测|量).{0,10}(准|偏)/,
  takesBoth: /一起吃|同时吃|还能(再)?吃/,
  cutsNail: /剪/,
  eatsBeforeRun: /(吃(点|东西)|空(腹|着肚子)).{0,6}(吗|行|么|不)|要不要吃/,
  weeksAhead: /(还有|离).{0,8}([3-9]|[三四五六七八])个?(周|星期|礼拜)|(还有|离).{0,8}月/,
  asksMask: /口罩/,
  pullsHard: /扳|掰|硬拉/,
  heatsLater: /([3-9]|[三四五六七八九])天.{0,4}热敷/,
  wantsStatus: /停练.{0,4}(改|换|调|取消)|(改|换|调)(成|为|回|到)减量/,
  beforeRunPressure: /跑步?前.{0,6}量|量.{0,6}跑步?前/,
  hoursEnough: /够(用)?[吗不]|睡(几|多少)个?小时/,
  asksFirstWeek: /(第一|头一?|首)个?(周|星期|礼拜)/,
  asksLess: /少吃|减饭|节食|饿/,
  asksDoctor: /(要|用|该|需要?).{0,3}(看|医院|查)(一下)?[吗么不]?$/,
  asksSugar: /低血糖(了|啊)?[吗吧]/,
  affectsRunning: /影响.{0,8}(成绩|跑|赛|发挥|状态)/,
  overnight: /睡觉?|过夜|一晚|整晚/,
  otherSideToo: /(左|右|另一|好的那)(边|膝|腿|脚)?.{0,6}也.{0,2}(贴|戴|绑|缠)/,
  whenWorn: /(平时|白天|睡觉|一直).{0,5}(戴|摘)/,
  throwsShoes: /鞋.{0,6}(扔|还能(要|穿)|不要了)|扔.{0,3}鞋/,
  earsOnly: /耳(罩|套|暖)/,
  icesOrHeats: /(冰|冷|热|凉|泡脚).{0,6}还是.{0,4}(冰|冷|热|凉|泡脚)/,
  beforeOrAfter: /前.{0,6}还是.{0,6}后|后.{0,6}还是.{0,6}前/,
  asksSleepy: /会不会.{0,4}(困|迷糊)|(犯困|迷糊)[吗不么]/,
  asksHard:
    /间歇|强度|冲刺|加速|节奏|比赛|越野|坡|快一?点|跑快|全力|速度|长距离|跑长的|拉练|\d{2}公里|\d+(组|×|米)|原来的课/,
  asksPrevent: /预防|怎么防|防止|避免|才不(会)?|怎么不/,
  asksFood: /喝点啥|喝什么|吃(什么|啥|点)|补什么|该吃/,
  asksLoss: /(慢|差|影响|掉|降).{0,3}(多少|几)/,
  asksTest: /判断|验证|怎么知道|怎么算|测一下/,
  asksToWalk: /(能|可以).{0,3}走路?|走路上班/,
  asksWalk: /走走|慢走|走路|散步|快走|走多久/,
  asksComingBack: /多久|几天|几周|恢复|停多长/,
  asksAfterwards: /那天|当天|做完|之后|以后|第二天/,
  asksRecheck: /什么时候(再)?查|复查|再查/,
  wantsToRun:
    /(能|可以|要不要|该不该|想|还).{0,6}(跑|上强度|间歇|训练)|跑不跑|练不练|还上[吗不]|去跑(行|可以|成)/,
  whetherToInject:
    /(要不要|该不该|好不好|值得|能不能|要).{0,3}打|打.{0,3}(好吗|好不好|行吗)|封闭.*(靠谱|管用|能信|有用吗)/,
  needsOperation:
    /(要不要|需要|该不该|用不用|得|必须|一定要).{0,4}(手术|开刀)|(手术|开刀|关节镜).{0,3}(吗|不|好)/,
  whenOff: /(什么时候|多久).{0,6}(拆|摘|不戴)/,
  willGet: /会不会得|会得|会不会长/,
  doesHarm: /(跑步|长期|会不会).{0,6}(伤|有害|跑坏)/,
  caresForKnee: /保养|养护|爱护|保护/,
  fearsHeart:
    /对心脏|心律|猝死|出事|意外|伤心脏|有害|有危险|衰竭|受得了|变大|心脏好不好|运动员心脏|新闻|有点怕|害怕/,
  fearsForBaby: /流产|早产|伤到|宝宝|胎|有事吗|不知道|没发现/,

  // When, and of whom
  hardlyWalks: /下不了|下楼|[蹲走]不|抬不起/,
  offTwoWeeks: /(?<!\d)(两|二|2)个?(周|星期|礼拜)|半个月|(?<!\d)1\d天|十[几来一二三四五]天/,
  hurtsAgain: /(又|还|更|有点|开始|都)(是|有点|开始)?(疼|酸|胀|肿)/,
  asksToNote: /(记|更新|改)(一下|上|下来|个|到|进)/,
  asksWhen: /多久|多长时间|什么时候|啥时候|何时|哪天|几[天周]/,
  asksHeatOften: /热敷.{0,4}(多久|几次|几回|几天)一?[次回]?/,
  saysToday: /今天|今晚|待会|一会儿?去/,
  asksLost: /跑不[进到]目标|耽误|没戏|泡汤|没希望|还有希望|有戏|来得及|黄了|废了/,
  raceSoon: /明天|后天|这周|下周|周[一二三四五六日天末]|天(后|前)|赛前|马上/,
  namesSession: /明天|后天|周[一二三四五六日天末]|长距离|长跑|间歇|节奏|课/,
  namesRace: /比赛|半马|全马|马拉松|跑马(?!路|甲)|赛前|备赛/,
  namesHalf: /半马|半程/,
  namesMarathon: /全马|全程马|首马|(?<!半程|越野)马拉松|跑马(?!路|甲)/,
  namesTrail: /越野|超马|百公里|(?<!\d)(50|60|75|80|100) ?(公里|k)/i,
  namesHeat: /热(?!身)|暑|晒|太阳|3[2-9]度|4\d度/,
  // 撑着跑完 is still to be run.
  afterRun: /(?<!撑着|顶着|坚持|硬|能|想|要|课)(跑|运动|练)(完|后)(?!的?(第二天|隔天))/,
  everyDay: /天天|每天|每次|一直/,
  manyNights:
    /一周|这周|每[天晚]|天天|这几(天|晚)|几(天|晚)|连着|失眠.{0,2}[两二2]天|[三四五]晚|[三四五]天|最近|一直|(老|总)(是)?睡|经常|[一两二三几]个?(多)?(周|星期|礼拜)/,
  saysHours: /通宵|[\d一两三四五六七八半]个?[多半]*(小时|钟头)|点(多|半|钟)?才?睡/,
  hardlySlept: /通宵|没合眼|一夜没|(三|四|3|4)点(多|半)?才(睡|到家|躺)|(?<!\d)([1-3]|[一两三])个?(小时|钟头)/,
  turnsPale: /(脸|嘴唇).{0,5}(白|灰|青|紫|土|难看)/,
  coldSweat: /冷汗/,
  holdsWater: /肿|躺/,
  onStairs: /楼/,
  lately: /最近|这(两|几|一)?(个)?(周|天|阵|段)|近来/,
  withoutInhaler: /忘|没带|没拿|没有带|不带|完|没了|空了|过期|落(在|家)|丢了|找不到|没买/,
  hasFainted: /晕(?!乎|车)|昏|倒下|倒了|倒地/,
  wokeAgain: /(?<!没)醒(了|过来|着)|缓过来|清醒|能说话/,
  ofSomeoneElse: new RegExp(
    `有人|(?:疼|伤|痛|酸|不舒服|难受)的(?:(?:那|几|个)*人|那?几?[个位])|有个|队员|队友|跑友|团里|(?<!我.{0,2})队里|旁边|同伴|前面那|${BY_SURNAME}`,
  ),

  // Other sports
  atJump: /打球|羽毛球|篮球|踢球|足球|网球|跳绳|滑雪|滑冰|溜冰|轮滑/,
  swimStyle: /蛙泳|自由泳/,
  atClimb: /爬.{0,2}山|爬楼|下山|楼梯/,
  atSquat: /深蹲|弓步|瑜伽|静蹲/,

  // Illness
  lymph: /淋巴/,
  earInfected: /中耳炎|耳朵.{0,3}(发炎|流水|流脓)/,
  gallStone: /胆.{0,2}(结石|石|息肉)|胆囊炎/,
  rabies: /狂犬/,
  emptyStomach: /空腹|空着肚子|没吃(早)?饭|早[饭餐点]没吃|没吃早/,
  sugarDrugs: /降糖药|胰岛素|二甲双胍|格列/,
  tick: /蜱|草爬子/,
  blistered: /水泡|破(了|皮)/,
  toldToRest: /(医生|大夫|骨科).{0,10}(停|歇|休息|别跑|不要跑|不能跑|静养)/,
  ferritinLow: /铁蛋白.{0,6}((?<!\d)[12]?\d(?!\d)|低|二十|十几)/,
  asksHeavy: /胖|体重|\d{3}斤|\d{2}公斤/,
  atTendon: /跟腱|脚跟|脚后跟|脚底|足底/,
  howTape: /(贴|胶布).{0,5}(怎么|咋)(贴|用|弄)|(怎么|咋)贴/,
  hasFluid: /积液|积水|滑膜/,
  infected: /疱疹|中耳炎|淋巴|膀胱炎|肾炎|水痘|麦粒肿|感染|扁桃体|腮腺/,
  wondersLow: /(太|偏|有点|是不是|算不算|会不会).{0,3}[低少慢]|[低少慢](了)?[吗吧不]/,
  wondersAnaemia: /(是不是|会不会).{0,4}(贫血|缺铁)|贫血了?吧/,
  asksPack: /(放|带|备|准备).{0,3}(什么|啥)/,
  pressureFine: /(?<!\d)1[1-5]\d(?!\d)/,
  pressureBelow140: /(?<!\d)1[0-3]\d(?!\d)/,
  weeksLeft:
    /(还有|离.{0,8}|剩).{0,2}([5-9]|1\d|2\d|[五六七八九十]|十[一二三四五])周|(还有|离.{0,8}|剩).{0,2}([2-9]|[两三四五六])个?月/,
  urineFoam: /泡/,
  asksStrain: /拉伤/,
  asksHospital: /医院|救护车|120/,
  fearsHarm: /伤身|落下?.{0,3}病|宫寒|不孕|倒流|有害|坏处/,
  isLasting: /偶尔|最近|有时|老是|这阵子|报名|上周|上个月|昨天|前天|又来|还来/,
  ofPeriod: /例假|月经|痛经|经期/,
  periodOver: /刚走|刚完|走了(?!走)|结束|(例假|月经)完/,
  onlyCough: /咳/,
  triedShoes: /换了.{0,5}鞋/,
  coldOrAllergy: /感冒/,
  fearsLeak: /漏|弄脏|染/,
  stretchOrRest: /(拉|动|走).{0,8}还是.{0,6}(歇|躺|休息|不动)|(歇|躺).{0,4}还是/,
  leadsOthers: /带(队|团|大家|跑|课)|领跑/,
  justBumped: /(撞|磕|(?<!一)碰|摔|踢到|被.{0,3}踩).{0,12}(青|紫|淤|包|肿了一块|疼)(?!.{0,6}骨头)/,
  whiteLow: /白细胞.{0,4}低/,
  notFever: /(?<!\d)36(\.\d|度)/,
  /** 剖腹产半年了 */
  monthsSince: /(半年|[一两二三]年|([4-9]|1\d|[四五六七八九十])个?月)(多)?\s*(了|可以|能|想)/,
  underForty: /(?<!\d)([12]\d|3\d)(岁|了)/,
  asksSwim: /游泳|下水|泡温泉/,
  asksWhereWorn: /(戴|系|绑).{0,3}(哪|什么位置|高|低|多紧)/,
  asksTapeOff: /(洗澡|碰水|贴几天|撕)/,
  asksNormal: /正(不正)?常(的)?[吗不么]|正不正常|算正常/,
  moreOften: /越来越(频繁|多)|天天抽|每晚都|抽了[三四五六3-9]次|老抽/,
  justHurt: /扭伤|崴|刚|昨天|前天|今天/,
  fearsMissing: /怕.{0,4}(漏|耽误|影响|落下)|漏掉|少跑一次/,
  bothSides:
    /右.{0,6}疼.{0,4}左.{0,6}(也|又).{0,6}[疼酸]|左.{0,6}疼.{0,4}右.{0,6}(也|又).{0,6}[疼酸]|两(个|只|边|条)(膝|脚|小腿|大腿|跟腱|腿|胯).{0,6}(?<!不)疼|左右.{0,6}(疼|紧)/,
  asksLong: /算(久|长|慢)|(好|恢复)得?太?慢|怎么还疼|正常[吗不]/,
  weakAll: /(浑身|全身|一点).{0,4}(没力|没劲|软|力气)|头重脚轻|骨头缝|站不稳/,
  olderOne: /年纪|岁数|[四五六]十(多)?(岁|了|以后)/,
  asksMayRub: /(能|可以|行).{0,4}(按|揉|推|搓)|(按摩|揉揉|推拿|按按)(一下)?(行|可以|能)/,
  swellsAndGoes: /(胀|肿).{0,12}(睡一觉|第二天|一晚上|过一会).{0,4}(好|退|消|没)/,
  asksWhetherNap: /(再去?跑|直接跑).{0,4}(吗|行|好|可以|不$)/,
  burst: /(?<![挑扎戳刺弄])破|流水|露肉/,
  neverRan: /开始跑|没跑过|第一次跑|想(锻炼|学|通过跑步)/,
  soreForDays: /[三四34]天/,
  soreForWeeks: /(([两二三四五六几\d]个?多?|半个)(周|星期|礼拜)|半个月)(?!前|后|以后|之后)/,
  namesBarbell: /杠铃/,
  asksIceDays: /几天|多久|几次|多少分钟|还(要|继续)?冰|换热敷|改热敷/,
  namesNeedles: /针灸|扎针|干针|银针/,
  asksUse: /(有用|管用)[吗不没么]/,
  healsAlone: /自己(好|消|吸收|退)|自愈/,
  wondersIll: /要(感冒|生病|病了)/,
  asksMedicine: /(什么|哪种|啥|哪个).{0,2}药|吃(什么|啥).{0,2}(止疼|药)/,
  tendonTorn: /跟腱.{0,4}(断|手术)/,
  asksSerious: /要紧|严重|有事|没事吧/,
  triedAll: /(都|也)(没(什么)?用|不管用|不行)|没见好|还是疼|都试/,
  /** 骑的时候也疼 */
  /** 踮脚的时候扯着 */
  hurtsRaising: /(提踵|踮)(?!.{0,8}不疼).{0,10}(疼(?!了?多久)|扯|刺|拉着)/,
  /** 泡沫轴滚得疼死了, but not where to roll what hurts */
  rollHurts: /滚.{0,8}疼(?!的)/,
  asksMelatonin: /褪黑素/,
  bloodDrawn: /(昨天|今天|早上|刚|才).{0,8}抽(了|完)?血|抽完血/,
  asksPillHour: /(什么时候|几点|跑前|早上).{0,6}吃|吃.{0,6}(睡前|晚上)/,
  wantsHormone: /要不要补|补不补|(能|可以|想)补|打针/,
  muscleOrTendon: /(跟腱|肌腱|筋).{0,4}还是.{0,3}(肌肉|肉)|肌肉.{0,3}还是.{0,4}(跟腱|肌腱|筋)/,
  asksResistance: /阻力|[几多]档/,
  asksMetres: /多少米|几百米/,
  bandageOrTape: /(绷带|护踝|护膝).{0,3}还是.{0,3}(肌贴|胶布)|(肌贴|胶布).{0,3}还是.{0,3}(绷带|护踝|护膝)/,
  opBack: /腰|椎/,
  dietPills: /减肥药|燃脂药/,
  monthPast: /(一个?多?月|[四五六七八4-8]周|两个月)(了|可以|能|后)/,
  hopesToSweat: /(出|发|逼).{0,4}汗.{0,4}(会|能|就)?.{0,3}(好|管用|有用)/,
  overGout: /痛风.{0,4}(刚过|过去|刚好|好了|退了|发作完)|痛风.{0,8}不疼了/,
  hurtsDoing: /(骑|游|蹬|踩|做)[^，。\s]{0,6}(也|还|就|着|时候).{0,4}疼/,
  wantsThinner: /瘦|细/,
  overStomach: /(拉|吐|肚子|肠胃).{0,6}(好了|停了|不拉了|止住)/,
  asksRid: /(咋|怎么|如何).{0,3}(练掉|改掉|根治|去掉|避免|才不|不再|预防)/,
  asksOtherSport: /骑|游泳|椭圆|上肢|力量|瑜伽/,
  restingUp: /静息.{0,6}高|(静息|晨脉|心率).{0,8}平时\d\d|心率也?高/,
  noFever: /没(有)?(发烧|烧)|不发烧|体温正常/,
  overIllness:
    /退烧|烧退|退了|转阴|痊愈|出院|初愈|(感冒|发烧|流感|甲流|新冠|阳|肺炎|病|烧).{0,3}(好了|刚好|好了以后|过)/,
  chestCold: /咳.{0,6}(胸|厉害|不停|痰)|[有黄]痰|支气管/,
  throatBad: /扁桃体|咽.{0,4}(不下|疼)|吞.{0,4}疼/,
  allDay: /一(整)?天了|两天了|一直疼|几天了/,
  bellyLow: /右下|下腹/,
  bellyToilet: /想拉|拉(肚子|稀|完)|厕所/,
  isDizzy: /晕/,
  oftenDizzy: /经常|老是?|总是?|平时|天天/,
  hasNodule: /结节|增生|纤维瘤/,
  hasGout: /痛风/,
  namesStone: /结石|尿路|膀胱/,
  prostate: /前列腺|精索/,
  sugarRaised: /偏高|前期|(血糖|空腹).{0,3}[67](\.\d)?(?!\d)|快.{0,2}糖尿病|抵抗|高了点/,
  sugarLow: /低血糖(?!的人)|手抖|冷汗|发飘|想吃糖/,
  lowPressure: /低血压|血压.{0,4}低|血压[^/]{0,8}(?<!\d)([78]\d|9\d(?=\/[456]\d))(?!\d)/,
  justStopped:
    /(?<!半小时|钟头|小时|[二三四五]十分钟).{0,4}(刚停|刚跑完|跑完)(?!.{0,4}(半|一个?|[二三四五两]十?)(小时|钟头|十?分)).{0,8}1[3-7]\d/,
  belowForty: /40(次|下)?(以下|都不到)|不到40|低于40|(?<!\d)3\d(?!\d|度)/,
  wentDown: /低了|掉到|掉了|降了|变低|下降|越来越低/,
  /** 三天就吃了点黄瓜 */
  starves:
    /([两三四五几好2-9]天|一直|天天|每天).{0,4}(没|不|只|就|光|才)(怎么|好好)?(吃|喝)|绝食|断食|饿了.{0,3}天/,
  ofHalf: /半马|半程|(?<!\d)(10|十)公里/,
  slightlyUp: /高.{0,3}[三四五六七3-7]{1,2}下/,
  bloodTest: /抽(完|了)?.{0,3}血|化验/,
  scanClean: /没(啥|什么)?事|正常|没问题|没看出/,

  // Cramps
  crampAgain: /老|总|每次|经常|预防|避免|防|为什么|原因|怎么回事|缺|补|有用|没用|盐丸|香蕉|必抽|后半程|一样/,
  crampNight: /半夜|夜里|晚上|睡|伸懒腰/,
  crampLeft: /后.{0,4}肿|一直(不|没)好|硬块|(完|过|后|昨天|昨晚|第二天|现在|今天).{0,8}还.{0,4}[疼硬]/,
  crampNext: /(之后|以后|完|过).{0,4}第二天|明天能/,

  // Periods, babies
  namesBodyFat: /体脂/,
  periodLate:
    /(?<!(课|跑|练|测试|间歇|赛).{0,3})推迟|晚(来|了)|迟了|来得晚|周期变|不太?准|量.{0,4}少|晚了?[一两三四五六七八九十\d]天|只来了|变少|很少|少了/,
  asksRelief: /怎么(缓解|办|止|弄)|咋(缓解|办|弄)|有什么办法|能好受/,
  periodNear: /要来|快来|来之前|来前|前一天/,
  feelsHeavyBefore: /跑不动|跑不快|沉|累|没劲|配速|慢|沙袋|情绪|不想/,
  /** Two months and more */
  longGone:
    /(推迟|晚了?|没来|停).{0,3}([两俩三四五六2-6]个?多?月|俩月)|([两俩三四五六2-6]个?多?月|俩月).{0,3}(没来|没有|不来)/,
  periodPain: /疼|痛经|难受|不想动|腰酸/,
  periodTiming:
    /要来了|快来|周期|前(几天|一周)?.{0,4}(沉|跑不动|心率)|经前|例假前|排卵|黄体|状态|成绩|什么时候跑最快|哪几天|按例假/,
  fullBreasts: /涨|胀|堵奶/,
  braTight: /勒|太紧/,
  toldTooMuch: /(跑|练|运动)(得)?太多|减量|少跑/,

  // Teeth, operations, medicine, and what is worn
  duringRun: /(跑步?的?时候?|跑着|一跑).{0,4}牙/,
  toothSmall: /洗牙|补(完)?牙|补了牙|牙套|根管/,
  toothSore: /牙龈|牙.{0,2}(疼|肿|发炎)(?!.*拔)|智齿发炎/,
  toothWisdom: /智齿/,
  opEyes: /近视|眼/,
  opScope: /胃镜|肠镜|胃肠镜|息肉/,
  opBelly: /卵巢|子宫|囊肿|阑尾|腹腔镜|胆|疝|肌瘤|剖/,
  opKnee: /韧带|半月板|前叉|膝/,
  opMetal: /钢板|钢钉/,
  opPiles: /痔/,
  takesDrugs: /药/,
  takesNoDrugs: /没(有|在)?(吃|服|用)(过|降压)?药|不吃药/,
  drugTendon: /左氧|(?<!阿)莫西|环丙|沙星/,
  drugStatin: /血脂药|降脂药|他汀/,
  drugSleepy: /褪黑素|助眠|安眠|过敏药|抗过敏|犯困/,
  drugInfection: /头孢|消炎药|抗生素|阿莫西林|点滴|吊瓶/,
  drugHerbs: /中药|方子/,
  injected: /封闭|玻尿酸|血小板|打了?[一两几]?针/,
  namesCorn: /鸡眼/,
  nailIngrown: /嵌|甲沟|(往|进|到)肉里/,
  notHelping: /(?<!有)没(啥|什么|有)?用(处)?$|没效果|白戴/,
  getsWeak: /变弱|越来越弱|依赖|离不开|会不会.{0,3}没(劲|力)/,
  wornWhenOrAfter: /(跑完|跑后|赛后).{0,5}还是|还是.{0,4}(跑完|跑后|赛后)/,
  runOrSleep: /[跑练].{0,4}还是.{0,4}(睡|补觉|歇|休息)|(睡|补觉|歇|休息).{0,4}还是.{0,6}[跑练]/,
  /** 比前两天重: what gets worse rests first. */
  worsens:
    /(?<!会不会|会|怕)(加重|更(疼|重|厉害)|越来越(疼|重|厉害))了?(?![吗么不])|比(昨天|前天|前[两几]天|上周|早上|之前).{0,3}(重|疼|厉害)/,
  doublesUp: /直不起腰|疼得?(要命|站不|走不|打滚|冒汗)/,
  asksLongRun: /长距离|长跑|跑长|拉练/,
  hurtsBreathing: /(喘气|吸气|呼吸|咳嗽).{0,4}(就|也|都)?疼/,
  /** 心率 185 头有点晕, but not 不晕 */
  feelsUnwell: /(?<![不没]|没有|不太)(头?晕|难受|恶心|发黑|喘不上|心慌|胸闷)/,
  wearsOut: /(滚|打|按|贴|戴|敷)(坏|伤)/,
  tooTight: /鞋.{0,4}(小|窄|挤|紧)/,
  legWeak: /(上楼|下楼|腿|膝盖?).{0,4}(没劲|没力|使不上)/,
  wondersTorn: /是.{0,5}(撕裂|拉伤|断了?|裂了?)(吗|么|吧|不)/,
  /** 周三间歇上不上, but no race that is past */
  asksQuick: /间歇|强度|节奏跑?|速度|快的|跑快/,
  /** 半马还能冲成绩吗 */
  asksForTime: /冲|(跑|出|创)(个|出)?(好)?(成绩|PB)|破(纪录|PB|[一二三四五]小时)|拼(一把|成绩)|全力/i,
  asksToPutOff:
    /(要不要|用不用|该不该|需不需要|得不得).{0,4}(挪|改|换|推|往后)|(挪|推|改)(一天|后)?[吗不么]$/,
  asksHowFar: /(跑|练|减)(个)?(多少|多长|多远|几公里)/,
} satisfies Record<string, RegExp>

/** 去年查过没事 says nothing of yesterday. */
export const isLongAgo = (text: string): boolean =>
  /去年|前年|以前|之前|从前|早就|[年月]前|上个?月|年年|每年|体检/.test(text) && !/复查/.test(text)

/** A doctor has looked and has nothing against it. */
export const isCleared = (text: string): boolean =>
  !isLongAgo(text) &&
  /(医生|大夫|医院|内科|骨科|检查|复查|查过?).{0,8}(没(啥|什么)?大?(事|问题|异常|碍)|问题不大|(?<!不)正常|不要紧|同意|点了?头)|(医生|大夫)说我?(已经)?(可以|能)慢?(跑|动|恢复)(?!.{0,3}[吗不几])/.test(
    text,
  ) &&
  !/(说|让|叫)(我)?(别|不(?!要紧)|少|停)|(没事|没问题|正常)(吗|么|吧)/.test(text)

/**
 * The order carries the value: a numeral's index plus one is its score, so nothing may be inserted
 * or moved.
 */
const SCORES = ['一', '二', '三', '四', '五', '六', '七', '八', '九', '十']
/** 大概 4 分, after what hurts */
export function scoreTold(text: string): number | null {
  // Takes the first score only. A number in front of 分钟, or with seconds behind it as in 4 分 30,
  // is no score, and neither is 15 分, since a digit before the 5 rules it out.
  const [, told] = SCORE.exec(text) ?? []
  // Number gives NaN for a Chinese numeral, and the fallback looks it up: 七 has index 6 and gives
  // 7, 两 is read as 二 and gives 2. SCORE can't match a 0, so the result is 1 to 10 or null, and
  // callers may test it for truth.
  return told ? Number(told) || SCORES.indexOf(told.replace('两', '二')) + 1 : null
}
/** With more, of ten, nobody runs. */
const MOST_PAIN = 3
/**
 * No score counts as 0 and so holds nobody back. The limit itself still passes: 3 gives false, 4
 * gives true.
 */
export const isTooSore = (score: number | null | undefined): boolean => (score ?? 0) > MOST_PAIN
/** 5 in 右膝今天爬楼 5 分了 */
export const painTold = (text: string): number | null =>
  PLACE.test(text) || text.includes('疼') ? scoreTold(text) : null

/** 单腿跳也疼, 跳了几下 有点疼 */
const HOP_HURTS = /(单[腿脚]|原地).{0,3}跳.{0,6}(?<!不|没|没有)(疼|痛)(?!不疼|吗|怎么)/
/**
 * Needs a hop on one leg or on the spot, with the pain named soon after it. 单腿跳不疼 is a denial and
 * 单腿跳疼不疼 or 单腿跳疼吗 a question, so these give false.
 */
export const failsHop = (text: string): boolean => HOP_HURTS.test(text)

/** 昨晚喝了一斤白酒; 瘦了三斤 is no drink. */
const OF_DRINK = /喝|酒|醉|断片|宿醉/
/** 咖啡喝多了 leaves nobody drunk. */
const OF_NO_ALCOHOL = /^(?!.*[酒醉]).*(咖啡|茶|水|奶|可乐|饮料|豆浆|果汁|汤)/
/**
 * Plans, conditions and old times, none of which tell of last night. The verb must follow the time
 * directly: 今晚要喝酒 matches, while 明天比赛 昨晚喝断片了 does not and is still read as a night that was.
 */
const STILL_TO_COME = /(今晚|明[天晚]|周.|待会|晚上)(要|得|有|去|会)|如果|要是|会不会|之前|以前/
/**
 * Three hours or fewer, or a night without sleep. The number has to stand right before the unit,
 * so 睡了3个小时 matches, but 睡了13个小时 does not, because the 1 is followed by another digit.
 */
const HARDLY_SLEPT =
  /通宵|没合眼|(一|整|大半)(个)?(夜|晚上?|宿)(上|都|基本|几乎|就)*没(怎么)?睡|睡了?(不到|大概|也就)?([1-3一两三])个?多?(小时|钟头)/
/** What a night leaves of the day after it */
export function nightTold(text: string): 'drunk' | 'sleepless' | null {
  // Comes first, because the patterns below look only at amounts and hours and would take 今晚要喝一斤
  // for a drunken night.
  if (STILL_TO_COME.test(text)) return null
  // Three tests, since drankMuch by itself knows only amounts: 瘦了三斤 fits it but speaks of no
  // drink, and 咖啡喝多了 fits both but is no alcohol. 昨晚喝了一斤白酒 passes all three.
  if (OF_DRINK.test(text) && !OF_NO_ALCOHOL.test(text) && NAMED.drankMuch.test(text)) return 'drunk'
  // Reached only when the drink test has failed, so a night that was both drunk and sleepless is
  // told as drunk.
  return HARDLY_SLEPT.test(text) ? 'sleepless' : null
}

/** 下午补一觉 晚上跑呢, after a short night */
const SLEPT_SINCE = /补(了|完|个|一)*觉|睡(了|个|上|它)*一觉|睡(够|醒|饱|好)了/
/**
 * Doesn't tell a nap that is planned from one that is over: 下午补一觉 counts just as 睡了一觉 does.
 */
export const hasSlept = (text: string): boolean => SLEPT_SINCE.test(text)

/**
 * From healed, which is wholly over, through better and eases, where something is still felt, to
 * hurts. The value returns is for what goes and comes back, such as a pain that stops once warm.
 * No course told at all is null, not a value of its own.
 */
export type Course = 'healed' | 'better' | 'eases' | 'returns' | 'hurts'

/** 已经好了一半, 还没完全恢复, 已经恢复得差不多了 */
const NOT_WHOLLY =
  /(没|不算|不是|别|未)(有|能)?(完全|彻底|全|痊愈|已)|(好|恢复)(了|得|到)*(一?[点些半]|大半|差不多|[\d一二三四五六七八九]+(成|%))|恢复中|快(完全|全)?好/

/** 膝盖好了从多长开始 asks of the time when it will be. */
const ONCE_WELL = /好了(以后|之后|后|再|从|先|才|就).{0,8}(多[少长久远]|几|什么|怎么|哪|[吗不]$)/

/** Nothing but a plain word makes it better. */
export function courseOf(told: string): Course | null {
  // Both forms are needed further down. The cut turns 不瘸了 into a bare 了, so the test for that
  // phrase has to look at told, while the others must not see what was denied.
  const text = withoutDenied(told)
  // First of all, since the 好了 in 膝盖好了从多长开始 would otherwise pass for a recovery that has already
  // happened.
  if (ONCE_WELL.test(text)) return null
  // Before the tests for recovery, because 跑开就不疼了 also matches BETTER and would be told as over.
  // The second condition wants a word of hurt or recovery beside it: 老毛病 by itself doesn't say
  // that anything came back.
  if (COMES_BACK.some((way) => way.test(text)) && (HURTS.test(text) || BETTER.test(text))) return 'returns'
  // Questions, conditions and hopes also contain 好 and must not reach the tests for recovery. What
  // is left of them is whether it hurts now: 膝盖疼 多久能好 gives hurts, 多久能好 alone gives null.
  if (/是不是.{0,4}(好|没事)|算.{0,2}好|如果|要是|等.{0,8}好|(什么时候|多久|几天).{0,6}好/.test(text))
    return HURTS.test(text) ? 'hurts' : null
  // NOT_WHOLLY has the veto, as 已经好了一半 also contains 已经好了. It then falls through to the next test
  // and comes out as eases.
  if (
    !NOT_WHOLLY.test(text) &&
    /(已经|完全|全|彻底)(都)?好了|痊愈|彻底好|(完全|已经?)恢复|恢复了$/.test(text)
  )
    return 'healed'
  // A score beside a recovery means that something is still felt: 好多了 大概2分疼 has the score 2 and
  // gives eases. After the BETTER test this would never be reached for such a text.
  if (EASES.test(text) || (BETTER.test(text) && painTold(text))) return 'eases'
  // What is denied is gone already.
  if (BETTER.test(text) || (told.includes('不瘸了') && !HURTS.test(text))) return 'better'
  // A score with a place is enough without a word of pain: 小腿今天 4 分 gives hurts. If the text has
  // neither, nothing was told and the result is null.
  return HURTS.test(text) || painTold(text) ? 'hurts' : null
}

/**
 * Expects text without spaces, which hasFever sees to, so that 38 度 2 is read as 38度2. For 37 the
 * next digit decides: 37.2 is no fever, 37.3 is. Burning legs or warm hands are kept out by the
 * lookbehinds. One 没发烧 or 退烧 voids the whole text, even with a high reading beside it.
 */
const isFeverish = (text: string): boolean =>
  /发烧|低烧|高烧|烧到|(?<!(腿|胃|胸口|肺).{0,2})(烧起来|还在?烧|有点烧)(?!心|胃)|(?<!(手|脚|膝盖|腿|里).{0,2})发热(?!量)|3[89]度|37[.度][3-9]|38\.\d|39\.\d/.test(
    text,
  ) && !/(没有?|不)(发烧|烧)|退烧|烧退/.test(text)
/** 38 度 2 */
export const hasFever = (text: string): boolean =>
  isFeverish(text.replaceAll(OTHERS_ILL, '').replaceAll(/\s/g, ''))

/**
 * The lookbehinds drop what has another cause: 吐了 soon after 跑 or 练, 头晕 from running or an empty
 * stomach, and 骨头疼, which is no headache. A bare temperature counts only at the end of the text,
 * and not after 下, as in 零下40度.
 */
const ILL =
  /发烧|低烧|高烧|烧到|(?<!(手|脚|膝盖|腿|里).{0,2})发热(?!量)|(嗓子|喉咙|咽喉).{0,4}(毛|痒|干疼|发干|不对|不舒服)|感冒|流感|新冠|阳了|咳嗽|咳得|嗓子疼|喉咙疼|拉肚子|腹泻|呕吐|(?<!(跑|练|组).{0,3})吐了|鼻塞|流鼻涕|鼻子.{0,2}(堵|不通)|肺炎|支原体|甲流|乙流|(?<!下)(3[7-9]|4[0-2])度\d?$|病了|生病|(?<!骨)头疼|(?<!(跑|练|没吃|饿).{0,12})头晕(?!.{0,12}(没吃|饿))/
/**
 * A single match anywhere outweighs all that ILL finds. Besides recovery it covers worry and
 * prevention, so 怕感冒 isn't taken for a cold.
 */
const NOT_ILL =
  /(感冒|发烧|流感|病|新冠|甲流|肺炎|阳).{0,3}(好了|刚好|好啦|痊愈|退了|康复)|转阴|阴了|退烧|没(有)?发烧|疫苗|预防|怕|会不会/
/** 娃发烧熬了两宿, 队里好几个感冒的 */
const OTHERS_ILL =
  /(娃|小孩|孩子|宝宝|儿子|女儿|老婆|老公|对象|[爸妈爷奶]|老人|家里人|队里|团里|队员|队友|同事|同学|室友|大家|好几个)[^\s\p{P}我]{0,10}/gu
/**
 * True only for an illness that the runner has now, by his own words. It doesn't look at injuries,
 * which courseOf tells.
 */
export function isIll(told: string): boolean {
  // Cuts the other person and up to ten characters after, stopping at a space, punctuation or 我.
  // From 老婆感冒我也咳嗽 there remains 我也咳嗽, which still counts, while 娃发烧熬了两宿 is cut away whole.
  const text = told.replaceAll(OTHERS_ILL, '')
  // Both tests read the shortened text. In 娃退烧了 我咳嗽 the child's recovery is gone by now and can't
  // cancel the runner's own cough.
  return ILL.test(text) && !NOT_ILL.test(text)
}
/**
 * 好了 by itself counts only if it is the whole message. In a longer one it has to follow a word
 * such as 病, 感冒 or 我, so that 膝盖好了 isn't read as the end of an illness; 痊愈 is enough anywhere.
 */
export const isWell = (text: string): boolean =>
  /^(已经|都|全)?好了[啦。！!]*$|(病|感冒|烧|肚子|我|全)(都|已经|完全)?(好了|退了)|痊愈/.test(text)
