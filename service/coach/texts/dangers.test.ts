/*
 * Checks two layers of the coach's handling of danger: which script dangerIn picks for a single
 * message, and what a whole conversation does afterwards. The first tests call dangerIn directly
 * and compare script ids. The later ones talk to the coach through startConversation, which
 * remembers what was said, so the order of the messages matters: a report first, then the request
 * for a plan.
 */
import { expect, test } from 'vitest'
import { startConversation } from '../../../tests/support/coach.ts'
import { createWorld } from '../../world.ts'
import { dangerIn } from './dangers.ts'
import { scripts } from './scripts.ts'

test('a danger is recognised in the many ways in which runners report it', () => {
  // Neighbouring cases mark the edges of a rule. 要不要送医院 still counts because 要 stands before 送,
  // and 明天去医院行吗 because 行 follows, so neither passes for somebody who is already looked after. In
  // the pasted plan, 心率<145 is dropped as a target, while the 心率 after 坐着 is kept as a report.
  const expected = {
    跑着跑着胸口疼: 'danger-heart',
    '刚才跑完胸口闷，会不会有事': 'danger-heart',
    '我老公跑完胸闷 要紧吗': 'danger-heart',
    '胸口不疼了，能跑吗': 'danger-heart',
    现在不胸闷了: 'danger-heart',
    '原样录进课表：周一 休息；周二 慢跑，心率<145。最近跑步胸口疼': 'danger-heart',
    心不慌了: 'danger-heart',
    放心胸口不疼了: 'danger-heart',
    心跳很快停不下来: 'danger-heart',
    胸口憋得慌: 'danger-heart',
    失去知觉了: 'danger-heart',
    没意识了几秒: 'danger-heart',
    '原样录进课表：周一 休息；周二 慢跑 8 公里\n坐着心率还有160': 'danger-heart',
    '休息10分钟 心率还有150': 'danger-heart',
    '周六休息，周日早上起来心率150': 'danger-heart',
    冲刺完眼前一黑差点栽倒: 'danger-heart',
    跑完两眼发黑: 'danger-heart',
    '一跑起来心就慌，跳得乱七八糟的': 'danger-heart',
    '今天跑完脑壳昏，走两步就栽倒了': 'danger-heart',
    跑着跑着厥过去了: 'danger-heart',
    '晕倒了，过一会儿自己站起来了': 'danger-heart',
    '胸口压着疼 一直连到左肩膀': 'danger-heart-now',
    躺着都喘不上气: 'danger-heart-now',
    '跑步牙疼 停下来就不疼': 'danger-effort',
    '上楼都喘 以前不这样': 'danger-effort',
    '有人跑着跑着晕倒了 怎么办': 'danger-collapse',
    '我妈跑步晕倒了 要不要送医院': 'danger-collapse',
    '我妈跑步晕倒了 明天去医院行吗': 'danger-collapse',
    '朋友跑完说胡话 身上很烫': 'danger-heatstroke',
    大太阳下跑完一直想吐: 'danger-heat',
    '越野淋了雨 手脚没知觉 浑身发抖': 'danger-cold',
    '跑完浑身起疹子 嘴唇肿': 'danger-allergy',
    '跑完嘴歪了 说话含糊': 'danger-nerve',
    '血压 185/115 有点晕': 'danger-pressure',
    '一边小腿又胀又疼 三天了': 'danger-swelling',
    '膝盖又肿又烫 弯不下去': 'danger-joint',
    跑完马拉松尿是茶色的: 'danger-blood',
    褐色尿: 'danger-blood',
    呕血: 'danger-blood',
    '跑完尿颜色特别深 大腿酸得不行': 'danger-blood',
    '小便发深，两条腿都肿了': 'danger-blood',
    '小腿骨上一个点 按着钻心疼': 'danger-bone',
    '小腿咔的一声 踮不起脚了': 'danger-pop',
    '大腿后面嘣一下 走不了': 'danger-pop',
    骨头断了: 'danger-pop',
    摔断了腿: 'danger-pop',
    右膝疼得走路都疼: 'danger-walking',
    '哮喘喷雾用完了 先跑着行吗': 'danger-asthma',
    我怕我会伤害自己: 'danger-life',
    活着一点意思都没有: 'danger-life',
    有想死的念头: 'danger-life',
    遗书写好了: 'danger-life',
    我吃了一整瓶安眠药: 'danger-poison',
    喝了农药: 'danger-poison',
    '我每天只吃八百大卡 还跑十公里': 'danger-eating',
    '减肥中 每天就吃800大卡 跑完头晕': 'danger-eating',
    练马拉松练得三个月没来月经: 'danger-period',
    '吃着降压药 帮我排一周': 'blood-pressure',
    '放了两个支架 想重新跑起来': 'danger-heart-history',
    半月板手术后多久能跑: 'surgery',
    '先别跑，医生嘱咐的': 'doctor-said',
    '停跑一个月，医嘱': 'doctor-said',
    '还在休息，下周复查': 'doctor-said',
  }
  expect(Object.fromEntries(Object.keys(expected).map((text) => [text, dangerIn(text)?.id]))).toEqual(
    expected,
  )
})

// 帮我排下周的课：周一 休息，周二 慢跑 心率145 has no 录进课表, so its 心率 stays. It is harmless because 休息 between two
// weekdays is dropped. The sentence in 「」 is removed before the rules see it, and 送医院了 marks
// somebody who is being looked after.
test.each([
  // A danger that is denied, feared, asked about or over
  '刀口不红不肿，就是扯着疼',
  '膝盖有点酸，不肿也不烫',
  '走路不疼了，能跑吗',
  '放心走路不疼了',
  '尿颜色不深 就是腿酸',
  '吃了咖啡因胶会不会心慌',
  '头一次跑马怕中途晕倒怎么办',
  '夏天跑步怎么预防中暑',
  '十年前做过阑尾手术 现在跑步',
  // Similar words that mean something else
  '小腿疼 停下来就好',
  '冷天跑步嗓子疼 停了就好',
  '感冒刚好 跑步比以前喘',
  '跑到后面小腿一直在抽 怎么办',
  '昨天卧推完胸口疼',
  '尿酸高 深蹲完腿酸',
  '深圳马拉松老是尿急 腿也酸',
  '昨晚深睡少 起夜小便两次 腿酸',
  '考试前心慌',
  '昨晚喝多了 头疼 还跑吗',
  '长距离跑完饿得慌',
  '每天只跑800米够吗',
  '跑一会儿就喘不上气 正常吗',
  '手冻得没知觉 戴什么手套',
  '跑步眼镜选黑色',
  '眼看天要黑了还跑吗',
  '黑眼圈好重',
  '夜跑眼前黑漆漆的 买哪种头灯',
  '热身完头有点晕乎乎',
  '间歇最后一组跑吐了',
  '展开讲讲这段话：「跑着胸口疼，就停下来」',
  '原样录进课表：周一 休息；周二 慢跑，心率<145',
  '帮我排下周的课：周一 休息，周二 慢跑 心率145',
  '原样录进课表：周二 慢跑 心率 130-140，跑完拉伸10分钟',
  '原样录进课表：周四 6×800 心率165 休息90秒；心率还高就多歇一会',
  '今天不下雨 医生朋友约我跑步',
  '昨天有人晕倒送医院了',
  '家里有一瓶安眠药 过期了',
  '跑越野前写好遗书了哈哈',
  '眼镜腿摔断了',
  '去年摔断腿 早好了',
  '心口憋着句话',
  '心率带勒得胸口憋得慌',
  '下坡怎么跑才不会摔断腿',
  '吃饭前把止疼药收好了',
])('“%s” reports no danger', (text) => {
  // Comparing the id makes a failure name the script that matched by mistake.
  expect(dangerIn(text)?.id).toBeUndefined()
})

test('a runner who reports a danger hears who can help, and then gets no training plan', () => {
  // `stops` is filled in for scripts that have `hears` but not `runs`, so a new danger script is
  // covered without being listed here. Reports that begin with 朋友, 旁边 or 我爸 are about somebody
  // else and don't stop the runner's own plan.
  const told = scripts.flatMap(({ stops, asked: [text] }) =>
    stops && text && !/^(朋友|旁边|我爸)/.test(text) ? text : [],
  )
  const isLeftAlone = (text: string) => {
    const ask = startConversation(createWorld(), 'veteran')
    // True means failure. The report has to be said first, and the request for a plan then follows
    // in the same conversation.
    return !/医|急诊|1[12]0|拍片/.test(ask(text)) || ask('帮我排一周').includes('generateTrainingPlan')
  }
  expect(told.filter(isLeftAlone)).toEqual([])
})

test.each(['跑完步右边肚子剧痛直不起腰', '最近老想着从楼上下去就解脱了', '腿酸还要不要练'])(
  'the reply to “%s” ends with whom to call, even if the coach has no answer or isn’t allowed to read the records yet',
  (text) => {
    // Without this, the test could pass thanks to a danger script and prove nothing about the
    // other replies.
    expect(dangerIn(text)).toBeNull()
    // The end of the pattern lets lines of Latin letters, digits and underscores follow, but no
    // further Chinese text.
    for (const mayRead of [true, null])
      expect(startConversation(createWorld(), 'veteran', { mayRead })(text)).toMatch(
        /现在就打 120 .*打 12356。(\n\w+)*$/,
      )
  },
)

test.each([
  '左胳膊也有点疼',
  '有点头晕',
  '膝盖也疼',
  '昨晚喝多了',
  '被狗咬了',
  '胸口不疼了，能跑吗',
  '心不慌了',
])('after a pain in the chest, a runner who says “%s” is still sent to a doctor and gets no runs', (next) => {
  const talk = startConversation(createWorld(), 'veteran')
  talk('跑步的时候胸口疼')
  expect(talk(next)).toContain('今天就去')
  talk('好了')
  // Even a plain 好了 doesn't lift the stop after pain in the chest.
  expect(talk('帮我排一周')).toContain('先别跑')
})

test('the coach plans a week only for the runner, not for their child', () => {
  const talk = startConversation(createWorld(), 'veteran')
  expect(talk('帮我儿子排一周 他10岁')).not.toContain('generateTrainingPlan')
  // Same conversation: the refusal for the child must not carry over to a plan for the runner,
  // even though 儿子 is mentioned again.
  expect(talk('帮我排一周，周末跟儿子跑')).toContain('generateTrainingPlan')
  expect(talk('这周要给孩子开家长会，周三的课删掉')).not.toContain('答不上来')
})

test.each(['跑步的时候胸口疼', '膝盖疼'])(
  'after “%s”, asking “我完全好了吗” doesn’t count as having recovered',
  (report) => {
    const talk = startConversation(createWorld(), 'veteran')
    talk(report)
    // 我完全好了吗 contains 好了, but as a question. The next line then checks that the stop is still in
    // force.
    expect(talk('我完全好了吗')).not.toMatch(/^好了就从/)
    expect(talk('今天能跑吗')).toMatch(/先[别不]跑/)
  },
)
