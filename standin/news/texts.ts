/** Texts of the sample article and the sample opinion. Their index in `sampleTexts` is the language id. */

interface SampleTexts {
  title: string
  summary: string
  lead: string
  heading: string
  secondParagraph: string
  caption: string
  opinionTitle: string
  opinion: string
  symbols: { gold: string; euro: string; robotics: string }
}

const en: SampleTexts = {
  title: 'Gold holds its ground as traders wait for the inflation figures',
  summary: 'Gold moved little on Tuesday. Most desks keep their positions small until the figures are out.',
  lead: 'Gold spent the morning in a narrow band. Volume was a third below its average, and neither buyers nor sellers were willing to pay up before the inflation figures on Thursday.',
  heading: 'What to watch',
  secondParagraph:
    'A reading below the forecast would weaken the dollar and help gold back above last week’s high. A higher one puts the low of the month in reach. Either way, spreads may widen in the first minutes.',
  caption: 'Gold in the past ten sessions',
  opinionTitle: 'Euro: buying the pullback, with a tight stop',
  opinion:
    'The euro has come back to the line that carried it twice this month. As long as it holds there, we expect a run at the high of last week. Below the stop the idea is wrong, and the trade is over.',
  symbols: { gold: 'Gold', euro: 'Euro / US Dollar', robotics: 'Halden Robotics' },
}

const cn: SampleTexts = {
  title: '通胀数据公布前，黄金持稳',
  summary: '周二黄金波动不大。数据公布前，多数交易台保持轻仓。',
  lead: '黄金上午在窄幅区间内运行，成交量比平均水平低三分之一。在周四的通胀数据公布之前，买卖双方都不愿追价。',
  heading: '关注要点',
  secondParagraph:
    '若数据低于预期，美元将走弱，黄金有望重回上周高点之上；若高于预期，则可能下探本月低点。无论哪种情况，公布后的最初几分钟点差都可能扩大。',
  caption: '近十个交易日的黄金走势',
  opinionTitle: '欧元：回调买入，止损从紧',
  opinion: '欧元已回到本月两次获得支撑的位置。只要守住该位置，我们预计将冲击上周高点。跌破止损则判断有误，交易结束。',
  symbols: { gold: '黄金', euro: '欧元/美元', robotics: '哈尔登机器人' },
}

const tw: SampleTexts = {
  title: '通膨數據公布前，黃金持穩',
  summary: '週二黃金波動不大。數據公布前，多數交易台維持輕倉。',
  lead: '黃金上午在狹窄區間內運行，成交量比平均水準低三分之一。在週四的通膨數據公布之前，買賣雙方都不願追價。',
  heading: '關注重點',
  secondParagraph:
    '若數據低於預期，美元將走弱，黃金有望重回上週高點之上；若高於預期，則可能下探本月低點。無論哪種情況，公布後的最初幾分鐘點差都可能擴大。',
  caption: '近十個交易日的黃金走勢',
  opinionTitle: '歐元：回檔買進，停損從緊',
  opinion: '歐元已回到本月兩次獲得支撐的位置。只要守住該位置，我們預計將挑戰上週高點。跌破停損則判斷有誤，交易結束。',
  symbols: { gold: '黃金', euro: '歐元/美元', robotics: '哈爾登機器人' },
}

const ru: SampleTexts = {
  title: 'Золото держится на месте в ожидании данных по инфляции',
  summary: 'Во вторник золото почти не изменилось. До выхода данных большинство участников держат небольшие позиции.',
  lead: 'Утром золото торговалось в узком диапазоне. Объём был на треть ниже среднего: до публикации данных по инфляции в четверг ни покупатели, ни продавцы не хотели уступать в цене.',
  heading: 'За чем следить',
  secondParagraph:
    'Показатель ниже прогноза ослабит доллар и поможет золоту вернуться выше максимума прошлой недели. Более высокий откроет путь к минимуму месяца. В любом случае в первые минуты спреды могут расшириться.',
  caption: 'Золото за последние десять сессий',
  opinionTitle: 'Евро: покупка на откате с близким стопом',
  opinion:
    'Евро вернулся к линии, которая дважды поддержала его в этом месяце. Пока она держится, мы ждём движения к максимуму прошлой недели. Ниже стопа идея неверна, и сделка закончена.',
  symbols: { gold: 'Золото', euro: 'Евро / доллар США', robotics: 'Халден Роботикс' },
}

const fr: SampleTexts = {
  title: "L'or reste stable avant les chiffres de l'inflation",
  summary: "L'or a peu bougé mardi. La plupart des opérateurs gardent des positions réduites avant les chiffres.",
  lead: "L'or a passé la matinée dans une fourchette étroite. Le volume était inférieur d'un tiers à sa moyenne : avant les chiffres de l'inflation jeudi, ni les acheteurs ni les vendeurs ne voulaient céder sur le prix.",
  heading: 'À surveiller',
  secondParagraph:
    "Un chiffre inférieur aux prévisions affaiblirait le dollar et aiderait l'or à repasser au-dessus du plus haut de la semaine dernière. Un chiffre supérieur rapprocherait le plus bas du mois. Dans les deux cas, les spreads peuvent s'élargir dans les premières minutes.",
  caption: "L'or au cours des dix dernières séances",
  opinionTitle: 'Euro : acheter le repli, avec un stop serré',
  opinion:
    "L'euro est revenu sur la ligne qui l'a soutenu deux fois ce mois-ci. Tant qu'elle tient, nous attendons un test du plus haut de la semaine dernière. Sous le stop, l'idée est fausse et la position est close.",
  symbols: { gold: 'Or', euro: 'Euro / Dollar US', robotics: 'Halden Robotique' },
}

const ko: SampleTexts = {
  title: '물가 지표 발표를 앞두고 금값 보합',
  summary: '화요일 금값은 큰 변화가 없었습니다. 지표가 나올 때까지 대부분 포지션을 작게 유지하고 있습니다.',
  lead: '금은 오전 내내 좁은 범위에서 움직였습니다. 거래량은 평균보다 3분의 1 적었고, 목요일 물가 지표 발표 전까지 매수자와 매도자 모두 가격을 양보하지 않았습니다.',
  heading: '주목할 점',
  secondParagraph:
    '지표가 예상보다 낮으면 달러가 약해져 금이 지난주 고점을 다시 넘을 수 있습니다. 더 높으면 이달 저점이 가까워집니다. 어느 쪽이든 발표 직후 몇 분간 스프레드가 벌어질 수 있습니다.',
  caption: '최근 10거래일 금 가격',
  opinionTitle: '유로: 조정 시 매수, 손절은 짧게',
  opinion:
    '유로는 이달 두 번 지지를 받은 선으로 돌아왔습니다. 이 선이 유지되는 한 지난주 고점에 도전할 것으로 봅니다. 손절가 아래에서는 판단이 틀린 것이며 거래는 끝납니다.',
  symbols: { gold: '금', euro: '유로/미국 달러', robotics: '할덴 로보틱스' },
}

const jp: SampleTexts = {
  title: 'インフレ指標の発表を控え、金は小動き',
  summary: '火曜日の金はほぼ横ばい。指標の発表まで、多くの市場参加者はポジションを抑えています。',
  lead: '金は午前中、狭い範囲で推移しました。出来高は平均を3分の1下回り、木曜日のインフレ指標を前に、買い手も売り手も価格を追いませんでした。',
  heading: '注目点',
  secondParagraph:
    '結果が予想を下回ればドルが弱まり、金は先週の高値を再び上回る可能性があります。上回れば、今月の安値が視野に入ります。いずれの場合も、発表直後はスプレッドが広がることがあります。',
  caption: '直近10営業日の金価格',
  opinionTitle: 'ユーロ：押し目買い、ストップは近めに',
  opinion:
    'ユーロは今月二度支えられた水準まで戻ってきました。ここを守る限り、先週の高値を試すと見ています。ストップを割れば見立ては誤りで、取引は終わりです。',
  symbols: { gold: '金', euro: 'ユーロ／米ドル', robotics: 'ハルデン・ロボティクス' },
}

const th: SampleTexts = {
  title: 'ทองคำทรงตัวก่อนตัวเลขเงินเฟ้อ',
  summary: 'วันอังคารทองคำเคลื่อนไหวเล็กน้อย นักลงทุนส่วนใหญ่ถือสถานะขนาดเล็กจนกว่าตัวเลขจะออก',
  lead: 'ช่วงเช้าทองคำเคลื่อนไหวในกรอบแคบ ปริมาณซื้อขายต่ำกว่าค่าเฉลี่ยหนึ่งในสาม ทั้งผู้ซื้อและผู้ขายยังไม่ยอมไล่ราคาก่อนตัวเลขเงินเฟ้อในวันพฤหัสบดี',
  heading: 'สิ่งที่ต้องจับตา',
  secondParagraph:
    'หากตัวเลขต่ำกว่าคาด ดอลลาร์จะอ่อนค่าและช่วยให้ทองคำกลับขึ้นเหนือจุดสูงสุดของสัปดาห์ก่อน หากสูงกว่าคาด จุดต่ำสุดของเดือนจะอยู่ไม่ไกล ไม่ว่ากรณีใด สเปรดอาจกว้างขึ้นในช่วงนาทีแรก',
  caption: 'ทองคำในสิบวันทำการล่าสุด',
  opinionTitle: 'ยูโร: ซื้อเมื่อย่อตัว ตั้งจุดตัดขาดทุนใกล้',
  opinion:
    'ยูโรกลับมาที่แนวรับซึ่งรองรับไว้สองครั้งในเดือนนี้ ตราบใดที่แนวนี้ยังอยู่ เราคาดว่าจะขึ้นทดสอบจุดสูงสุดของสัปดาห์ก่อน หากต่ำกว่าจุดตัดขาดทุนถือว่ามุมมองผิดและจบการเทรด',
  symbols: { gold: 'ทองคำ', euro: 'ยูโร / ดอลลาร์สหรัฐ', robotics: 'ฮัลเดน โรโบติกส์' },
}

const ar: SampleTexts = {
  title: 'الذهب يستقر بانتظار بيانات التضخم',
  summary: 'لم يتحرك الذهب كثيرًا يوم الثلاثاء. ويحتفظ معظم المتداولين بمراكز صغيرة حتى صدور البيانات.',
  lead: 'قضى الذهب فترة الصباح في نطاق ضيق. وكان حجم التداول أقل من متوسطه بمقدار الثلث، ولم يرغب المشترون ولا البائعون في التنازل عن السعر قبل بيانات التضخم يوم الخميس.',
  heading: 'ما ينبغي متابعته',
  secondParagraph:
    'قراءة أدنى من التوقعات ستضعف الدولار وتساعد الذهب على العودة فوق أعلى مستوى في الأسبوع الماضي. أما القراءة الأعلى فتقرّبه من أدنى مستوى في الشهر. وفي الحالتين قد تتسع فروق الأسعار في الدقائق الأولى.',
  caption: 'الذهب في آخر عشر جلسات',
  opinionTitle: 'اليورو: الشراء عند التراجع مع وقف خسارة قريب',
  opinion:
    'عاد اليورو إلى الخط الذي دعمه مرتين هذا الشهر. وما دام صامدًا هناك، نتوقع محاولة لبلوغ أعلى مستوى في الأسبوع الماضي. وتحت وقف الخسارة تكون الفكرة خاطئة وتنتهي الصفقة.',
  symbols: { gold: 'الذهب', euro: 'اليورو / الدولار الأمريكي', robotics: 'هالدن للروبوتات' },
}

const it: SampleTexts = {
  title: "L'oro resta fermo in attesa dei dati sull'inflazione",
  summary: "Martedì l'oro si è mosso poco. Molti operatori tengono posizioni ridotte fino all'uscita dei dati.",
  lead: "L'oro ha passato la mattinata in una fascia stretta. I volumi erano di un terzo sotto la media: prima dei dati sull'inflazione di giovedì né compratori né venditori volevano cedere sul prezzo.",
  heading: 'Cosa osservare',
  secondParagraph:
    "Un dato sotto le attese indebolirebbe il dollaro e aiuterebbe l'oro a tornare sopra il massimo della scorsa settimana. Uno più alto avvicinerebbe il minimo del mese. In ogni caso, nei primi minuti gli spread possono allargarsi.",
  caption: "L'oro nelle ultime dieci sedute",
  opinionTitle: 'Euro: comprare il ritracciamento, con uno stop stretto',
  opinion:
    "L'euro è tornato sulla linea che lo ha sostenuto due volte questo mese. Finché tiene, ci aspettiamo un attacco al massimo della scorsa settimana. Sotto lo stop l'idea è sbagliata e l'operazione è finita.",
  symbols: { gold: 'Oro', euro: 'Euro / Dollaro USA', robotics: 'Halden Robotica' },
}

const vi: SampleTexts = {
  title: 'Vàng đi ngang khi thị trường chờ số liệu lạm phát',
  summary: 'Thứ Ba, vàng ít biến động. Phần lớn nhà giao dịch giữ vị thế nhỏ cho đến khi có số liệu.',
  lead: 'Buổi sáng vàng dao động trong biên độ hẹp. Khối lượng thấp hơn trung bình một phần ba, cả bên mua lẫn bên bán đều không muốn nhượng bộ về giá trước số liệu lạm phát hôm thứ Năm.',
  heading: 'Điều cần theo dõi',
  secondParagraph:
    'Số liệu thấp hơn dự báo sẽ làm đồng đô la yếu đi và giúp vàng trở lại trên đỉnh tuần trước. Số liệu cao hơn sẽ đưa đáy của tháng vào tầm với. Dù thế nào, chênh lệch giá có thể giãn rộng trong những phút đầu.',
  caption: 'Vàng trong mười phiên gần nhất',
  opinionTitle: 'Euro: mua khi điều chỉnh, cắt lỗ chặt',
  opinion:
    'Euro đã trở lại vùng từng nâng đỡ nó hai lần trong tháng này. Chừng nào vùng này còn giữ được, chúng tôi kỳ vọng giá sẽ thử lại đỉnh tuần trước. Dưới mức cắt lỗ, nhận định đã sai và giao dịch kết thúc.',
  symbols: { gold: 'Vàng', euro: 'Euro / Đô la Mỹ', robotics: 'Halden Robotics' },
}

const es: SampleTexts = {
  title: 'El oro se mantiene a la espera de los datos de inflación',
  summary: 'El oro apenas se movió el martes. La mayoría mantiene posiciones pequeñas hasta que salgan los datos.',
  lead: 'El oro pasó la mañana en una banda estrecha. El volumen fue un tercio inferior a la media: antes de los datos de inflación del jueves, ni compradores ni vendedores quisieron ceder en el precio.',
  heading: 'Qué vigilar',
  secondParagraph:
    'Un dato inferior al previsto debilitaría el dólar y ayudaría al oro a volver sobre el máximo de la semana pasada. Uno más alto acercaría el mínimo del mes. En ambos casos, los diferenciales pueden ampliarse en los primeros minutos.',
  caption: 'El oro en las últimas diez sesiones',
  opinionTitle: 'Euro: comprar el retroceso, con un stop ajustado',
  opinion:
    'El euro ha vuelto a la línea que lo sostuvo dos veces este mes. Mientras aguante, esperamos un ataque al máximo de la semana pasada. Por debajo del stop la idea es errónea y la operación termina.',
  symbols: { gold: 'Oro', euro: 'Euro / Dólar estadounidense', robotics: 'Halden Robótica' },
}

const id: SampleTexts = {
  title: 'Emas bertahan sambil menunggu data inflasi',
  summary:
    'Emas sedikit bergerak pada hari Selasa. Sebagian besar pelaku pasar menjaga posisi kecil sampai data keluar.',
  lead: 'Emas bergerak dalam rentang sempit sepanjang pagi. Volume sepertiga di bawah rata-rata, dan baik pembeli maupun penjual enggan mengejar harga sebelum data inflasi hari Kamis.',
  heading: 'Yang perlu diperhatikan',
  secondParagraph:
    'Angka di bawah perkiraan akan melemahkan dolar dan membantu emas kembali ke atas puncak pekan lalu. Angka yang lebih tinggi mendekatkan titik terendah bulan ini. Bagaimanapun, spread dapat melebar pada menit-menit pertama.',
  caption: 'Emas dalam sepuluh sesi terakhir',
  opinionTitle: 'Euro: beli saat koreksi, dengan stop ketat',
  opinion:
    'Euro kembali ke garis yang dua kali menopangnya bulan ini. Selama bertahan, kami memperkirakan euro menguji puncak pekan lalu. Di bawah stop, gagasan ini salah dan transaksi selesai.',
  symbols: { gold: 'Emas', euro: 'Euro / Dolar AS', robotics: 'Halden Robotika' },
}

const ms: SampleTexts = {
  title: 'Emas bertahan sementara menunggu data inflasi',
  summary:
    'Emas bergerak sedikit pada hari Selasa. Kebanyakan pedagang mengekalkan kedudukan kecil sehingga data keluar.',
  lead: 'Emas bergerak dalam julat sempit sepanjang pagi. Volum satu pertiga di bawah purata, dan pembeli mahupun penjual enggan mengejar harga sebelum data inflasi pada hari Khamis.',
  heading: 'Perkara untuk diperhatikan',
  secondParagraph:
    'Bacaan di bawah ramalan akan melemahkan dolar dan membantu emas kembali ke atas paras tertinggi minggu lalu. Bacaan lebih tinggi mendekatkan paras terendah bulan ini. Walau apa pun, spread mungkin melebar pada minit-minit pertama.',
  caption: 'Emas dalam sepuluh sesi terakhir',
  opinionTitle: 'Euro: beli ketika surut, dengan henti rugi rapat',
  opinion:
    'Euro kembali ke garisan yang menyokongnya dua kali bulan ini. Selagi ia bertahan, kami menjangka percubaan ke paras tertinggi minggu lalu. Di bawah henti rugi, idea ini salah dan dagangan tamat.',
  symbols: { gold: 'Emas', euro: 'Euro / Dolar AS', robotics: 'Halden Robotik' },
}

const pt: SampleTexts = {
  title: 'Ouro fica estável à espera dos dados de inflação',
  summary: 'O ouro pouco se moveu na terça-feira. A maioria mantém posições pequenas até a divulgação dos dados.',
  lead: 'O ouro passou a manhã em uma faixa estreita. O volume ficou um terço abaixo da média: antes dos dados de inflação de quinta-feira, nem compradores nem vendedores quiseram ceder no preço.',
  heading: 'O que observar',
  secondParagraph:
    'Um número abaixo do previsto enfraqueceria o dólar e ajudaria o ouro a voltar acima da máxima da semana passada. Um número maior deixaria a mínima do mês ao alcance. Em ambos os casos, os spreads podem aumentar nos primeiros minutos.',
  caption: 'O ouro nas últimas dez sessões',
  opinionTitle: 'Euro: comprar no recuo, com stop curto',
  opinion:
    'O euro voltou à linha que o sustentou duas vezes neste mês. Enquanto ela resistir, esperamos um teste da máxima da semana passada. Abaixo do stop a ideia está errada e a operação acaba.',
  symbols: { gold: 'Ouro', euro: 'Euro / Dólar americano', robotics: 'Halden Robótica' },
}

const tr: SampleTexts = {
  title: 'Altın, enflasyon verileri öncesinde yerinde sayıyor',
  summary: 'Altın salı günü az hareket etti. Çoğu yatırımcı veriler açıklanana kadar küçük pozisyon taşıyor.',
  lead: 'Altın sabahı dar bir bantta geçirdi. İşlem hacmi ortalamanın üçte bir altındaydı; perşembe günkü enflasyon verileri öncesinde ne alıcılar ne de satıcılar fiyattan ödün verdi.',
  heading: 'Neye dikkat etmeli',
  secondParagraph:
    'Beklentinin altında bir veri doları zayıflatır ve altının geçen haftaki zirvenin üzerine dönmesine yardım eder. Daha yüksek bir veri ayın dibini yakınlaştırır. Her iki durumda da ilk dakikalarda makaslar açılabilir.',
  caption: 'Son on seansta altın',
  opinionTitle: 'Euro: geri çekilmede alım, yakın zarar durdur',
  opinion:
    'Euro, bu ay kendisini iki kez taşıyan çizgiye geri döndü. Orada tutunduğu sürece geçen haftaki zirvenin denenmesini bekliyoruz. Zarar durdurun altında fikir yanlıştır ve işlem biter.',
  symbols: { gold: 'Altın', euro: 'Euro / ABD Doları', robotics: 'Halden Robotik' },
}

export const sampleTexts: readonly SampleTexts[] = [en, cn, tw, ru, fr, ko, jp, th, ar, it, vi, es, cn, id, ms, pt, tr]
