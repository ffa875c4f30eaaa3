/**
 * The months in the languages that write a full stop behind the day, as others do behind the number of an item: "2. Mai". Some have
 * another form there than elsewhere. Without their full stop, many short forms are other words.
 */
const NAMES = [
  'jaanuar jan. jän. jänner januar január januára janúar janv. janvāris leden ledna siječanj siječnja tammikuu tammikuuta јануар',
  'feb. feber febr. februar február februára februāris febrúar helmikuu helmikuuta únor února veebruar veljača veljače фебруар',
  'březen března maaliskuu maaliskuuta mäe. mäerz mar. marca marec mars mart marts märts märz ožujak ožujka март',
  'abr. abrëll apr. april apríl apríla aprīlis aprill duben dubna huhtikuu huhtikuuta travanj travnja април',
  'květen května mai maí maijs maj máj mája mee svibanj svibnja toukokuu toukokuuta мај',
  'červen června jun jún jun. jún. jūn. júna juni júní junij jūnijs juuni kesäkuu kesäkuuta lipanj lipnja јун',
  'červenec července heinäkuu heinäkuuta jul júl jul. júl. jūl. júla juli júlí julij jūlijs juuli srpanj srpnja јул',
  'ágú. ágúst aug. august augusta augusts avg. avgust elokuu elokuuta kolovoz kolovoza srpen srpna август',
  'rujan rujna sep. sept. septembar september septembra septembris syyskuu syyskuuta září септембар',
  'listopad listopada lokakuu lokakuuta okt. oktobar oktober október októbra oktobris oktoober říjen října октобар',
  'listopad listopadu marraskuu marraskuuta nov. nóv. novembar november nóvember novembra novembris studeni studenoga новембар',
  'dec. decembar december decembra decembris des. desember detsember dez. dezember joulukuu joulukuuta prosinac prosinca prosince prosinec децембар',
].map((names) => names.split(' '))

/** Many write them without accents in a hurry. With a capital, "Maja" is a name. */
const PLAIN_NAMES = NAMES.map((names) => names.map((name) => name.normalize('NFD').replace(/\p{M}/gu, '')))

/**
 * Whether a word is a month as it stands behind the day, with the sign that may end it: "Mai", "mai:", "jan.". A name can be that of
 * two months in two languages: `number` asks for one of them.
 */
export function isMonth(word: string, number?: number): boolean {
  const forms = [word, word.replace(/[\s.,:]$/, '')]
  return NAMES.some(
    (names, index) =>
      (number === undefined || number === index + 1) &&
      forms.some((form) => names.includes(form.toLowerCase()) || PLAIN_NAMES[index]?.includes(form)),
  )
}
