// Numbers in English and in five Indian languages, as they are written by whoever hears them.

const written: [number, string][] = [
  [1, 'one ek ondu okati onnu ondru onru ond ondhu'],
  [2, 'two do eradu rendu randu rantu irandu rentu irantu erdu yeradu'],
  [3, 'three teen tin mooru moodu moonu moonnu moondru munru mudu muru mur moor'],
  [4, 'four char chaar naalku nalku naalugu nalugu naalu nalu naangu nanku nangu nalk'],
  [5, 'five paanch panch aidu ayidu aindhu aintu anju anchu aidhu aid aido'],
  [6, 'six chhe che chhah aaru aru aar'],
  [7, 'seven saat sat elu ezhu edu yedu yelu'],
  [8, 'eight aath ath entu enimidi ettu ent yentu'],
  [9, 'nine nau ombattu onbattu tommidi onbadhu ompatu onpatu ombatthu'],
  [10, 'ten das hattu padi pathu pattu hathu hatt'],
  [11, 'eleven hannondu'],
  [12, 'twelve hanneradu'],
  [13, 'thirteen hadimuru hadimooru'],
  [14, 'fourteen hadinalku'],
  [15, 'fifteen hadinaidu'],
  [16, 'sixteen hadinaru'],
  [17, 'seventeen hadinelu'],
  [18, 'eighteen hadinentu'],
  [19, 'nineteen hattombattu'],
  [20, 'twenty bees ippattu iravai iruvadi'],
  [30, 'thirty mavattu moovattu'],
  [40, 'forty nalavattu nalvattu'],
  [50, 'fifty pachas aivattu ambadi aimbadhu'],
  [60, 'sixty aravattu'],
  [70, 'seventy eppattu'],
  [80, 'eighty embattu'],
  [90, 'ninety tombattu'],
  [100, 'hundred sau nooru nuru vanda noor nuro noro'],
  [1000, 'thousand hazaar hazar saavira savira veyi ayiram'],
]

/** From 1 to 99. Each has its own word, and ears write it in several ways. */
const hindiWords = `ek; do; teen; char; paanch; chhe che chhah chah; saat; aath; nau; das dus; gyarah gyara; barah; terah; chaudah chauda; pandrah pandra; solah;
  satrah; atharah athara attharah; unnis unees; bees; ikkis ikkees; bais baaees; teis teyis; chaubis chaubees; pachis pachees pachchis pacchis;
  chabbis chhabbis chabbees; sattais satais; atthais athais; untis unatis unattis; tees; ikattis iktis ikatis; battis batis; taintis tetis; chauntis chautis;
  paintis paitis; chhattis chattis chhatis; saintis saitis; adtis artis adatis; untalis unchalis; chalis; iktalis; bayalis biyalis; taintalis tetalis;
  chauvalis chavalis; paintalis; chhiyalis chiyalis; saintalis; adtalis artalis; unchas; pachas; ikyavan ikavan; bavan; tirpan trepan; chauvan; pachpan;
  chhappan chappan; sattavan; atthavan athavan; unsath; saath; iksath; basath; tirsath; chaunsath; painsath; chhiyasath; sadsath sarsath; adsath arsath;
  unhattar; sattar; ikhattar; bahattar; tihattar; chauhattar; pachhattar pachattar; chhihattar; satattar; athhattar athattar; unnasi; assi; ikyasi; bayasi;
  tirasi; chaurasi; pachasi; chhiyasi; sattasi; atthasi; navasi; nabbe; ikyanve; banve; tiranve; chauranve; pachanve; chhiyanve; sattanve; atthanve; ninyanve`

/** Long vowels are written in several ways. */
const spelled = (word: string) => word.toLowerCase().replace(/aa/g, 'a').replace(/ee/g, 'i').replace(/oo/g, 'u').replace(/ii/g, 'i').replace(/uu/g, 'u')
const hindi = new Map(hindiWords.split(/;\s*/).flatMap((words, at) => words.split(/\s+/).map(word => [spelled(word), at + 1] as const)))
const values = new Map([...hindi, ...written.flatMap(([value, words]) => words.split(' ').map(word => [spelled(word), value] as const))])

/** Those of Kannada that are no other word; Hindi and Kannada are mixed at a counter. */
const kannada = new Map('ondu eradu mooru naalku aidu aaru elu entu ombattu hattu'.split(' ').map((word, at) => [spelled(word), at + 1]))

/** Returns the number that a word is in Hindi (1 to 99) or Kannada (1 to 10); undefined for other words. */
export const hindiNumber = (word: string) => hindi.get(spelled(word)) ?? kannada.get(spelled(word))

/** Returns the number that digits or a word in English or an Indian language stand for; undefined for other words. */
export const numberOf = (word: string) => (/^\d+(\.\d+)?$/.test(word) ? Number(word) : values.get(spelled(word)))
