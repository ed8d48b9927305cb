/**
 * The emoji of the icon tool by category, each with its key, file and name. The keys are stored in drawings, so they
 * must never change, even if they are misspelled.
 */
export const emojiRows: Readonly<Record<string, string>> = {
  smiling_face_portrait: `
smiling_face_portrait_heihei emoji_grinning_face 嘿嘿
smiling_face_portrait_haha emoji_grinning_face_with_big_eyes 哈哈
smiling_face_portrait_xixi emoji_beaming_face_with_smiling_eyes 嘻嘻
smiling_face_portrait_xieyanxiao emoji_grinning_squinting_face 斜眼笑
smiling_face_portrait_kuxiao emoji_grinning_face_with_sweat 苦笑
smiling_face_portrait_xiaodemandidagun emoji_rolling_on_the_floor_laughing 笑得满地打滚
smiling_face_portrait_xiaokule emoji_face_with_tears_of_joy 笑哭了
smiling_face_portrait_hehe emoji_slightly_smiling_face 呵呵
smiling_face_portrait_daolian emoji_upside_down_face 倒脸
smiling_face_portrait_zhayan emoji_winking_face 眨眼
smiling_face_portrait_xiuseweixiao emoji_smiling_face_with_smiling_eyes 羞涩微笑
smiling_face_portrait_weixiaotianshi emoji_smiling_face_with_halo 微笑天使
smiling_face_portrait_xixiaoyankai emoji_smiling_face_with_hearts 喜笑颜开
smiling_face_portrait_huachi emoji_smiling_face_with_heart_eyes 花痴
smiling_face_portrait_haochongbaio emoji_star_struck 好崇拜哦
smiling_face_portrait_feiwen emoji_face_blowing_a_kiss 飞吻
smiling_face_portrait_qinqin emoji_kissing_face 亲亲
smiling_face_portrait_weixiao emoji_smiling_face 微笑
smiling_face_portrait_xiuseqinqin emoji_kissing_face_with_closed_eyes 羞涩亲亲
smiling_face_portrait_weixiaoqinqin emoji_kissing_face_with_smiling_eyes 微笑亲亲
smiling_face_portrait_hanleidexiaolian emoji_smiling_face_with_tear 含泪的笑脸
smiling_face_portrait_haochi emoji_face_savoring_food 好吃
smiling_face_portrait_tushe emoji_face_with_tongue 吐舌
smiling_face_portrait_huaji emoji_zany_face 滑稽
smiling_face_portrait_miyantushe emoji_squinting_face_with_tongue 眯眼吐舌
smiling_face_portrait_facai emoji_money_mouth_face 发财
smiling_face_portrait_baobao emoji_smiling_face_with_open_hands 抱抱
smiling_face_portrait_bushuo emoji_face_with_hand_over_mouth 不说
smiling_face_portrait_anjingdelian emoji_shushing_face 安静的脸
smiling_face_portrait_bizui emoji_zipper_mouth_face 闭嘴
smiling_face_portrait_tiaomei emoji_face_with_raised_eyebrow 挑眉
smiling_face_portrait_lengmo emoji_neutral_face 冷漠
smiling_face_portrait_wuyu emoji_expressionless_face 无语
smiling_face_portrait_chenmo emoji_face_without_mouth 沉默
smiling_face_portrait_deyi emoji_smirking_face 得意
smiling_face_portrait_bugaoxing emoji_unamused_face 不高兴
smiling_face_portrait_fanbaiyan emoji_face_with_rolling_eyes 翻白眼
smiling_face_portrait_ziyaliezui emoji_grimacing_face 龇牙咧嘴
smiling_face_portrait_shuokuang emoji_lying_face 说谎
smiling_face_portrait_songlekouqi emoji_relieved_face 松了口气
smiling_face_portrait_shensi emoji_pensive_face 沉思
smiling_face_portrait_kun emoji_sleepy_face 困
smiling_face_portrait_liukoushui emoji_drooling_face 流口水
smiling_face_portrait_shuizhaole emoji_sleeping_face 睡着了
smiling_face_portrait_ganmao emoji_face_with_medical_mask 感冒
smiling_face_portrait_shoushang emoji_face_with_head_bandage 受伤
smiling_face_portrait_erxin emoji_nauseated_face 恶心
smiling_face_portrait_outu emoji_face_vomiting 呕吐
smiling_face_portrait_dapenti emoji_sneezing_face 打喷嚏
smiling_face_portrait_lianfashao emoji_hot_face 脸发烧
smiling_face_portrait_lianglian emoji_cold_face 冷脸
`,
  animals_and_nature: `
daxiaodemao emoji_grinning_cat 大笑的猫
huachidemao emoji_smiling_cat_with_heart_eyes 花痴的猫
jianxiaodemao emoji_cat_with_wry_smile 奸笑的猫
shengqidemao emoji_pouting_cat 生气的猫
feiliwushi emoji_see_no_evil_monkey 非礼勿视
feiliwuyan emoji_speak_no_evil_monkey 非礼勿言
feiliwuting emoji_hear_no_evil_monkey 非礼勿听
tianer emoji_swan 天鹅
yingwu emoji_parrot 鹦鹉
hema emoji_hippopotamus 河马
kongque emoji_peacock 孔雀
meizhoutuo emoji_llama 美洲鸵
daishu emoji_kangaroo 袋鼠
ciwei emoji_hedgehog 刺猬
xiniu emoji_rhinoceros 犀牛
lu emoji_deer 鹿
ying emoji_eagle 鹰
shizi emoji_lion 狮子
songshu emoji_chipmunk 松鼠
xiong emoji_bear 熊
fengchuiluoye emoji_leaf_fluttering_in_wind 风吹叶落
luoye emoji_fallen_leaf 落叶
siyecao emoji_four_leaf_clover 四叶草
daozi emoji_sheaf_of_rice 稻子
yujinxiang emoji_tulip 郁金香
xianrenzhang emoji_cactus 仙人掌
zhonglvshu emoji_palm_tree 棕榈树
tree_song emoji_evergreen_tree 松树
youmiao emoji_seedling 幼苗
longzhuanfeng emoji_tornado 龙卷风
dalei emoji_cloud_with_lightning 打雷
xiaxue emoji_cloud_with_snow 下雪
xiayu emoji_cloud_with_rain 下雨
weixiaodetaiyang emoji_sun_with_face 微笑的太阳
shanliangdexingxing emoji_glowing_star 闪亮的星星
canyue emoji_waning_crescent_moon 残月
xiaxuanyue emoji_last_quarter_moon 下弦月
yingtuyue emoji_waxing_gibbous_moon 盈凸月
shgangxuanyue emoji_first_quarter_moon 上弦月
xingxing emoji_star 星星
`,
  food_and_drink: `
xihongxi emoji_tomato 西红柿
qiezi emoji_eggplant 茄子
hongpingguo emoji_red_apple 红苹果
qingpingguo emoji_green_apple 青苹果
li emoji_pear 梨
tao emoji_peach 桃
yingtao emoji_cherries 樱桃
caomei emoji_strawberry 草莓
eli emoji_avocado 鳄梨
mihoutao emoji_kiwi_fruit 猕猴桃
yezi emoji_coconut 椰子
reyin emoji_hot_beverage 热饮
bingqilin emoji_ice_cream 冰淇淋
qingjiu emoji_sake 清酒
putaojiu emoji_wine_glass 葡萄酒
redaishuiguoyinliao emoji_tropical_drink 热带水果饮料
pijiu emoji_beer_mug 啤酒
naiping emoji_baby_bottle 奶瓶
kaixiangbing emoji_bottle_with_popping_cork 开香槟
pengbei emoji_clinking_glasses 碰杯
yibeinai emoji_glass_of_milk 一杯奶
`,
  activity: `
zuqiu emoji_soccer_ball 足球
bangqiu emoji_baseball 棒球
baolingqiu emoji_bowling 保龄球
wangqiu emoji_tennis 网球
lanqiu emoji_basketball 篮球
youyongjiaoxianfuse emoji_person_swimming_light_skin_tone 游泳: 较浅肤色
juzhongjiaoxianfuse emoji_person_lifting_weights_light_skin_tone 举重: 较浅肤色
banqiu emoji_cricket_game 板球
paiqiu emoji_volleyball 排球
qugunqiu emoji_field_hockey 曲棍球
bingqiu emoji_ice_hockey 冰球
pingpangqiu emoji_ping_pong 乒乓球
yumaoqiu emoji_badminton 羽毛球
男子摔跤 emoji_men_wrestling 男生摔跤
shuiqiao emoji_person_playing_water_polo 水球
leiqiu emoji_softball 垒球
feipan emoji_flying_disc 飞盘
`,
  trade_address: `
dulun emoji_ferry 渡轮
feiji emoji_airplane 飞机
guidaoche emoji_railway_car 轨道车
gaosulieche emoji_high_speed_train 高速列车
huoche emoji_train 火车
ditie emoji_metro 地铁
qinggui emoji_light_rail 轻轨
yingmianshilaidejingse emoji_oncoming_police_car 迎面驶来的警车
chuzuche emoji_taxi 出租车
qiche emoji_automobile 汽车
bangongsi emoji_office_building 办公楼
yiyuan emoji_hospital 医院
yinhang emoji_bank 银行
jiudian emoji_hotel 酒店
xuexiao emoji_school 学校
shangchang emoji_department_store 商场
`,
  goods: `
shoubiao emoji_watch 手表
dianhua emoji_telephone 电话
xinfeng emoji_envelope 信封
qiandai emoji_money_bag 钱袋
xinyongka emoji_credit_card 信用卡
zhangben emoji_ledger 账本
jingzhuangbijiben emoji_notebook_with_decorative_cover 精装笔记本
shouji emoji_mobile_phone 手机
daijiantoushouji emoji_mobile_phone_with_arrow 带有箭头的手机
xiangji emoji_camera 相机
dianshiji emoji_television 电视机
zuoxiedefangdajing emoji_magnifying_glass_tilted_left 左斜的放大镜
lazu emoji_candle 蜡烛
dayinji emoji_printer 打印机
diannaoshubiao emoji_computer_mouse 电脑鼠标
shouju emoji_receipt 收据
`,
  symbel: `
hongxin emoji_red_heart 红心
lanxin emoji_blue_heart 蓝心
lvxin emoji_green_heart 绿心
huangxin emoji_yellow_heart 黄心
zixin emoji_purple_heart 紫心
zongxin emoji_brown_heart 棕心
chengxin emoji_orange_heart 橙心
zuoyoujiantou emoji_left_right_arrow 左右箭头
shangxiajiantou emoji_up_down_arrow 上下箭头
youshangjiantou emoji_up_right_arrow 右上箭头
youxiajiantou emoji_down_right_arrow 右下箭头
zuoxiajiantou emoji_down_left_arrow 左下箭头
xiangyoujiantou emoji_right_arrow 向右箭头
xiangzuojiantou emoji_left_arrow 向左箭头
xiangshangjiantou emoji_up_arrow 向上箭头
xiangxiajiantou emoji_down_arrow 向下箭头
yuanzifuhao emoji_atom_symbol 原子符号
liumangxing emoji_star_of_david 六芒星
aomu emoji_om 奥姆
zongjiaochangsuo emoji_place_of_worship 宗教场所
`,
  flag: `
qiasensongdao flag_ac 🇦🇨旗_ 阿森松岛
qiandaoer flag_ad 🇦🇩旗_ 安道尔
qiantiguahebabuda flag_ag 🇦🇬旗_ 安提瓜和巴布达
qialabolianheqiuzhangguo flag_ae 🇦🇪旗_ 阿拉伯联合酋长国
qiyameiniya flag_am 🇦🇲旗_ 亚美尼亚
qiafuhan flag_af 🇦🇫旗_ 阿富汗
qiaerbaniya flag_al 🇦🇱旗_ 阿尔巴尼亚
qianguila flag_ai 🇦🇮旗_ 安圭拉
qinanjizhou flag_aq 🇦🇶旗_ 南极洲
qimeishusamoya flag_as 🇦🇸旗_ 美属萨摩亚
qiagenting flag_ar 🇦🇷旗_ 阿根廷
qiangela flag_ao 🇦🇴旗_ 安哥拉
qiaodili flag_at 🇦🇹旗_ 奥地利
qiaodaliya flag_au 🇦🇺旗_ 澳大利亚
qibosiniyaheheisaigeweina flag_ba 🇧🇦旗_ 波斯尼亚和黑塞哥维那
qialuba flag_aw 🇦🇼旗_ 阿鲁巴
qiaolanqundao flag_ax 🇦🇽旗_ 奥兰群岛
qibabaduosi flag_bb 🇧🇧旗_ 巴巴多斯
qimengjialaguo flag_bd 🇧🇩旗_ 孟加拉国
qibujinafasuo flag_bf 🇧🇫旗_ 布基纳法索
qibaojialiya flag_bg 🇧🇬旗_ 保加利亚
qibilishi flag_be 🇧🇪旗_ 比利时
qibulongdi flag_bi 🇧🇮旗_ 布隆迪
qibeining flag_bj 🇧🇯旗_ 贝宁
qibalin flag_bh 🇧🇭旗_ 巴林
qibaimuda flag_bm 🇧🇲旗_ 百慕大
qishengbatailemi flag_bl 🇧🇱旗_ 圣巴泰勒米
qiwenlai flag_bn 🇧🇳旗_ 文莱
qiheshujialebiqu flag_bq 🇧🇶旗_ 荷属加勒比区
qiboliweiya flag_bo 🇧🇴旗_ 玻利维亚
qibaxi flag_br 🇧🇷旗_ 巴西
qibahama flag_bs 🇧🇸旗_ 巴哈马
qibudan flag_bt 🇧🇹旗_ 不丹
qibuweidao flag_bv 🇧🇻旗_ 布韦岛
qibociwana flag_bw 🇧🇼旗_ 博茨瓦纳
qibolizi flag_bz 🇧🇿旗_ 伯利兹
qijianada flag_ca 🇨🇦旗_ 加拿大
qibaieluosi flag_by 🇧🇾旗_ 白俄罗斯
qikekesijilinqundao flag_cc 🇨🇨旗_ 科科斯（基林）群岛
qigangguojin flag_cd 🇨🇩旗_ 刚果（金）
qigangguobu flag_cg 🇨🇬旗_ 刚果（布）
qiruishi flag_ch 🇨🇭旗_ 瑞士
qizhongfeigongheguo flag_cf 🇨🇫旗_ 中非共和国
qiketediwa flag_ci 🇨🇮旗_ 科特迪瓦
qikukequndao flag_ck 🇨🇰旗_ 库克群岛
qizhili flag_cl 🇨🇱旗_ 智利
qizhongguo flag_cn 🇨🇳旗_ 中国
qigelunbiya flag_co 🇨🇴旗_ 哥伦比亚
qikamailong flag_cm 🇨🇲旗_ 喀麦隆
qikelipodundao flag_cp 🇨🇵旗_ 克利珀顿岛
qigesidalijia flag_cr 🇨🇷旗_ 哥斯达黎加
qifodejiao flag_cv 🇨🇻旗_ 佛得角
qiguba flag_cu 🇨🇺旗_ 古巴
qikulasuo flag_cw 🇨🇼旗_ 库拉索
qishengdandao flag_cx 🇨🇽旗_ 圣诞岛
qisaipulusi flag_cy 🇨🇾旗_ 塞浦路斯
qijieke flag_cz 🇨🇿旗_ 捷克
qidigejiaxiyadao flag_dg 🇩🇬旗_ 迪戈加西亚岛
qijibuti flag_dj 🇩🇯旗_ 吉布提
qideguo flag_de 🇩🇪旗_ 德国
qiduominike flag_dm 🇩🇲旗_ 多米尼克
qidanmai flag_dk 🇩🇰旗_ 丹麦
qiduominijiagongheguo flag_do 🇩🇴旗_ 多米尼加共和国
qieguaduoer flag_ec 🇪🇨旗_ 厄瓜多尔
qiaishaniya flag_ee 🇪🇪旗_ 爱沙尼亚
qiaerjiliya flag_dz 🇩🇿旗_ 阿尔及利亚
qixisahala flag_eh 🇪🇭旗_ 西撒哈拉
qiaiji flag_eg 🇪🇬旗_ 埃及
qieliteliya flag_er 🇪🇷旗_ 厄立特里亚
qiaisaiebiya flag_et 🇪🇹旗_ 埃塞俄比亚
qioumeng flag_eu 🇪🇺旗_ 欧盟
qixibanya flag_es 🇪🇸旗_ 西班牙
qifenlan flag_fi 🇫🇮旗_ 芬兰
qifukelanqundao flag_fk 🇫🇰旗_ 福克兰群岛
qifeiji flag_fj 🇫🇯旗_ 斐济
qifaluoqundao flag_fo 🇫🇴旗_ 法罗群岛
qimikeluonixiya flag_fm 🇫🇲旗_ 密克罗尼西亚
qifaguo flag_fr 🇫🇷旗_ 法国
qijiapeng flag_ga 🇬🇦旗_ 加蓬
qiyingguo flag_gb 🇬🇧旗_ 英国
qigelinnada flag_gd 🇬🇩旗_ 格林纳达
qigelujiya flag_ge 🇬🇪旗_ 格鲁吉亚
qifashuguiyana flag_gf 🇬🇫旗_ 法属圭亚那
qigenxidao flag_gg 🇬🇬旗_ 根西岛
qigelinglan flag_gl 🇬🇱旗_ 格陵兰
qizhibuluotuo flag_gi 🇬🇮旗_ 直布罗陀
qigangbiya flag_gm 🇬🇲旗_ 冈比亚
qijiana flag_gh 🇬🇭旗_ 加纳
qijineiya flag_gn 🇬🇳旗_ 几内亚
qiguadeluopu flag_gp 🇬🇵旗_ 瓜德罗普
qixila flag_gr 🇬🇷旗_ 希腊
qichidaojineiya flag_gq 🇬🇶旗_ 赤道几内亚
qiweidimala flag_gt 🇬🇹旗_ 危地马拉
qinanqiaozhiyahenansangweiqiqundao flag_gs 🇬🇸旗_ 南乔治亚和南桑威奇群岛
qiguandao flag_gu 🇬🇺旗_ 关岛
qijineiyabishao flag_gw 🇬🇼旗_ 几内亚比绍
qiguiyana flag_gy 🇬🇾旗_ 圭亚那
qizhongguoxianggangtebiexingzhengqu flag_hk 🇭🇰旗_ 中国香港特别行政区
qihededaohemaiketangnaqundao flag_hm 🇭🇲旗_ 赫德岛和麦克唐纳群岛
qikeluodiya flag_hr 🇭🇷旗_ 克罗地亚
qihongdoulasi flag_hn 🇭🇳旗_ 洪都拉斯
qixiongyali flag_hu 🇭🇺旗_ 匈牙利
qihaidi flag_ht 🇭🇹旗_ 海地
qiyindunixiya flag_id 🇮🇩旗_ 印度尼西亚
qijianaliqundao flag_ic 🇮🇨旗_ 加纳利群岛
qiaierlan flag_ie 🇮🇪旗_ 爱尔兰
qiyiselie flag_il 🇮🇱旗_ 以色列
qimaendao flag_im 🇮🇲旗_ 马恩岛
qiyingshuyinduyanglingdi flag_io 🇮🇴旗_ 英属印度洋领地
qiyindu flag_in 🇮🇳旗_ 印度
qiyilake flag_iq 🇮🇶旗_ 伊拉克
qibingdao flag_is 🇮🇸旗_ 冰岛
qiyilang flag_ir 🇮🇷旗_ 伊朗
qiyamaijia flag_jm 🇯🇲旗_ 牙买加
qiyidali flag_it 🇮🇹旗_ 意大利
qizexidao flag_je 🇯🇪旗_ 泽西岛
qiyuedan flag_jo 🇯🇴旗_ 约旦
qiriben flag_jp 🇯🇵旗_ 日本
qikenniya flag_ke 🇰🇪旗_ 肯尼亚
qijierjisisitan flag_kg 🇰🇬旗_ 吉尔吉斯斯坦
qijianpuzhai flag_kh 🇰🇭旗_ 柬埔寨
qijilibasi flag_ki 🇰🇮旗_ 基里巴斯
qikemoluo flag_km 🇰🇲旗_ 科摩罗
qishengjiciheniweisi flag_kn 🇰🇳旗_ 圣基茨和尼维斯
qichaoxian flag_kp 🇰🇵旗_ 朝鲜
qihanguo flag_kr 🇰🇷旗_ 韩国
qikeweite flag_kw 🇰🇼旗_ 科威特
qilaowo flag_la 🇱🇦旗_ 老挝
qikaimanqundao flag_ky 🇰🇾旗_ 开曼群岛
qishengluxiya flag_lc 🇱🇨旗_ 圣卢西亚
qihasakesitan flag_kz 🇰🇿旗_ 哈萨克斯坦
qiliezhidunshideng flag_li 🇱🇮旗_ 列支敦士登
qilibanen flag_lb 🇱🇧旗_ 黎巴嫩
qilibiliya flag_lr 🇱🇷旗_ 利比里亚
qisililanka flag_lk 🇱🇰旗_ 斯里兰卡
qilaisuotuo flag_ls 🇱🇸旗_ 莱索托
qilusenbao flag_lu 🇱🇺旗_ 卢森堡
qilatuoweiya flag_lv 🇱🇻旗_ 拉脱维亚
qilitaowan flag_lt 🇱🇹旗_ 立陶宛
qilibiya flag_ly 🇱🇾旗_ 利比亚
qimoluoge flag_ma 🇲🇦旗_ 摩洛哥
qimonage flag_mc 🇲🇨旗_ 摩纳哥
qiheishan flag_me 🇲🇪旗_ 黑山
qimoerduowa flag_md 🇲🇩旗_ 摩尔多瓦
qifashushengmading flag_mf 🇲🇫旗_ 法属圣马丁
qimadajiasijia flag_mg 🇲🇬旗_ 马达加斯加
qimashaoerqundao flag_mh 🇲🇭旗_ 马绍尔群岛
qimali flag_ml 🇲🇱旗_ 马里
qibeimaqidun flag_mk 🇲🇰旗_ 北马其顿
qimiandian flag_mm 🇲🇲旗_ 缅甸
qizhongguoaomentebiexingzhengqu flag_mo 🇲🇴旗_ 中国澳门特别行政区
qimenggu flag_mn 🇲🇳旗_ 蒙古
qibeimaliyanaqundao flag_mp 🇲🇵旗_ 北马里亚纳群岛
qimatinike flag_mq 🇲🇶旗_ 马提尼克
qimaolitaniya flag_mr 🇲🇷旗_ 毛里塔尼亚
qimaerta flag_mt 🇲🇹旗_ 马耳他
qimaerdaifu flag_mv 🇲🇻旗_ 马尔代夫
qimaoliqiusi flag_mu 🇲🇺旗_ 毛里求斯
qimalawei flag_mw 🇲🇼旗_ 马拉维
qimoxige flag_mx 🇲🇽旗_ 墨西哥
qimalaixiya flag_my 🇲🇾旗_ 马来西亚
qimosangbike flag_mz 🇲🇿旗_ 莫桑比克
qinamibiya flag_na 🇳🇦旗_ 纳米比亚
qixinkaliduoniya flag_nc 🇳🇨旗_ 新喀里多尼亚
qinuofukedao flag_nf 🇳🇫旗_ 诺福克岛
qinirier flag_ne 🇳🇪旗_ 尼日尔
qiniriliya flag_ng 🇳🇬旗_ 尼日利亚
qinijialagua flag_ni 🇳🇮旗_ 尼加拉瓜
qinuowei flag_no 🇳🇴旗_ 挪威
qihelan flag_nl 🇳🇱旗_ 荷兰
qiniboer flag_np 🇳🇵旗_ 尼泊尔
qinaolu flag_nr 🇳🇷旗_ 瑙鲁
qixinxilan flag_nz 🇳🇿旗_ 新西兰
qiniuai flag_nu 🇳🇺旗_ 纽埃
qiaman flag_om 🇴🇲旗_ 阿曼
qibanama flag_pa 🇵🇦旗_ 巴拿马
qifashubolinixiya flag_pf 🇵🇫旗_ 法属波利尼西亚
qibilu flag_pe 🇵🇪旗_ 秘鲁
qibabuyaxinjineiya flag_pg 🇵🇬旗_ 巴布亚新几内亚
qibajisitan flag_pk 🇵🇰旗_ 巴基斯坦
qifeilvbin flag_ph 🇵🇭旗_ 菲律宾
qibolan flag_pl 🇵🇱旗_ 波兰
qibalesitanlingtu flag_ps 🇵🇸旗_ 巴勒斯坦领土
qiboduolige flag_pr 🇵🇷旗_ 波多黎各
qishengpiaierhemikelongqundao flag_pm 🇵🇲旗_ 圣皮埃尔和密克隆群岛
qipitekaienqundao flag_pn 🇵🇳旗_ 皮特凯恩群岛
qiputaoya flag_pt 🇵🇹旗_ 葡萄牙
qipalao flag_pw 🇵🇼旗_ 帕劳
qikataer flag_qa 🇶🇦旗_ 卡塔尔
qiliuniwang flag_re 🇷🇪旗_ 留尼汪
qiluomaniya flag_ro 🇷🇴旗_ 罗马尼亚
qibalagui flag_py 🇵🇾旗_ 巴拉圭
qisaierweiya flag_rs 🇷🇸旗_ 塞尔维亚
qieluosi flag_ru 🇷🇺旗_ 俄罗斯
qisuoluomenqundao flag_sb 🇸🇧旗_ 所罗门群岛
qishatealabo flag_sa 🇸🇦旗_ 沙特阿拉伯
qiluwangda flag_rw 🇷🇼旗_ 卢旺达
qisaisheer flag_sc 🇸🇨旗_ 塞舌尔
qisudan flag_sd 🇸🇩旗_ 苏丹
qishenghelena flag_sh 🇸🇭旗_ 圣赫勒拿
qisiwaerbaheyangmayan flag_sj 🇸🇯旗_ 斯瓦尔巴和扬马延
qixinjiapo flag_sg 🇸🇬旗_ 新加坡
qiruidian flag_se 🇸🇪旗_ 瑞典
qisiluofake flag_sk 🇸🇰旗_ 斯洛伐克
qisiluowenniya flag_si 🇸🇮旗_ 斯洛文尼亚
qisailaliang flag_sl 🇸🇱旗_ 塞拉利昂
qishengmalinuo flag_sm 🇸🇲旗_ 圣马力诺
qisaineijiaer flag_sn 🇸🇳旗_ 塞内加尔
qisuomali flag_so 🇸🇴旗_ 索马里
qinansudan flag_ss 🇸🇸旗_ 南苏丹
qishengduomeihepulinxibi flag_st 🇸🇹旗_ 圣多美和普林西比
qisulinan flag_sr 🇸🇷旗_ 苏里南
qisaerwaduo flag_sv 🇸🇻旗_ 萨尔瓦多
qiheshushengmading flag_sx 🇸🇽旗_ 荷属圣马丁
qixuliya flag_sy 🇸🇾旗_ 叙利亚
qitelisitandakuniyaqundao flag_ta 🇹🇦旗_ 特里斯坦-达库尼亚群岛
qisiweishilan flag_sz 🇸🇿旗_ 斯威士兰
qitekesihekaikesiqundao flag_tc 🇹🇨旗_ 特克斯和凯科斯群岛
qizhade flag_td 🇹🇩旗_ 乍得
qifashunanbulingdi flag_tf 🇹🇫旗_ 法属南部领地
qitajikesitan flag_tj 🇹🇯旗_ 塔吉克斯坦
qitaiguo flag_th 🇹🇭旗_ 泰国
qiduoge flag_tg 🇹🇬旗_ 多哥
qituokelao flag_tk 🇹🇰旗_ 托克劳
qidongdiwen flag_tl 🇹🇱旗_ 东帝汶
qitukumansitan flag_tm 🇹🇲旗_ 土库曼斯坦
qitunisi flag_tn 🇹🇳旗_ 突尼斯
qituerqi flag_tr 🇹🇷旗_ 土耳其
qitangjia flag_to 🇹🇴旗_ 汤加
qitelinidaheduobage flag_tt 🇹🇹旗_ 特立尼达和多巴哥
qituwalu flag_tv 🇹🇻旗_ 图瓦卢
qiwukelan flag_ua 🇺🇦旗_ 乌克兰
qitaiwan flag_tw 🇹🇼旗_ 台湾
qitansangniya flag_tz 🇹🇿旗_ 坦桑尼亚
qiwuganda flag_ug 🇺🇬旗_ 乌干达
qiwulɑgui flag_uy 🇺🇾旗_ 乌拉圭
qifandigang flag_va 🇻🇦旗_ 梵蒂冈
qimeiguo flag_us 🇺🇸旗_ 美国
qiwuzibiekesitan flag_uz 🇺🇿旗_ 乌兹别克斯坦
qiweineiruila flag_ve 🇻🇪旗_ 委内瑞拉
qiyuenan flag_vn 🇻🇳旗_ 越南
qinanfei flag_za 🇿🇦旗_ 南非
qisamoya flag_ws 🇼🇸旗_ 萨摩亚
qiyemen flag_ye 🇾🇪旗_ 也门
qijinbabuwei flag_zw 🇿🇼旗_ 津巴布韦
jiaochaqi emoji_crossed_flags 交叉旗
jubaiqi emoji_white_flag 白旗
kuaxingbieqi emoji_transgender_flag 跨性别旗
zhongdianqi emoji_chequered_flag 黑白方格旗
caihongqi emoji_rainbow_flag 彩虹旗
qiweiershi emoji_flag_wales 🏴󠁧󠁢󠁷󠁬󠁳󠁿旗_ 威尔士
qisugelan emoji_flag_scotland 🏴󠁧󠁢󠁳󠁣󠁴󠁿旗_ 苏格兰
qiyinggelan emoji_flag_england 🏴󠁧󠁢󠁥󠁮󠁧󠁿旗_ 英格兰
haidaoqi emoji_pirate_flag 海盗旗
qixiudajimeililiya flag_es 🇪🇦旗_ 休达及梅利利亚
sanjiaoqi emoji_triangular_flag 三角旗
juheiqi emoji_black_flag 黑旗
`,
}
