/**
 * The months in the languages that write a full stop behind the day, as others do behind the number of an item: "2. Mai". Some have
 * another form there than elsewhere. Without their full stop, many short forms are other words.
 */
const NAMES = [
  'jaanuar jan. januar januara januari januarja január januára janv. janvāris janvārī janúar jän. jänner leden ledna siječanj siječnja tammikuu tammikuuta јануар јануара',
  'feb. feber febr. februar februara februari februarja február februára februāris februārī febrúar helmikuu helmikuuta veebruar veljača veljače únor února фебруар фебруара',
  'březen března maaliskuu maaliskuuta mar. marca marec mars mart marta marts martā mäe. mäerz märts märz ožujak ožujka март марта',
  'abr. abrëll apr. april aprila aprill apríl apríla aprīlis aprīlī duben dubna huhtikuu huhtikuuta travanj travnja април априла',
  'květen května mai maijs maijā maj maja maí mee máj mája svibanj svibnja toukokuu toukokuuta мај маја',
  'jun jun. juna juni junij junija juuni jún jún. júna júní jūn. jūnijs jūnijā kesäkuu kesäkuuta lipanj lipnja červen června јун јуна',
  'heinäkuu heinäkuuta jul jul. jula juli julij julija juuli júl júl. júla júlí jūl. jūlijs jūlijā srpanj srpnja července červenec јул јула',
  'aug. august augusta augusti augusts augustā avg. avgust avgusta elokuu elokuuta kolovoz kolovoza srpen srpna ágú. ágúst август августа',
  'rujan rujna sep. sept. septembar september septembra septembris septembrī syyskuu syyskuuta září септембар септембра',
  'listopad listopada lokakuu lokakuuta okt. oktobar oktober oktobra oktobris oktobrī oktoober október októbra říjen října октобар октобра',
  'listopad listopadu marraskuu marraskuuta nov. novembar november novembra novembris novembrī nóv. nóvember studeni studenoga новембар новембра',
  'dec. decembar december decembra decembris decembrī des. desember detsember dez. dezember joulukuu joulukuuta prosinac prosinca prosince prosinec децембар децембра',
].map((names) => names.split(' '))

/** Many write them without accents in a hurry. */
const PLAIN_NAMES = NAMES.map((names) => names.map((name) => name.normalize('NFD').replace(/\p{M}/gu, '')))

/** With a capital, these are people. */
const PEOPLE = new Set(['Augusta', 'Avgusta', 'Jula', 'Julija', 'Juna', 'Maja', 'Mája', 'Mart', 'Marta'])

/**
 * Whether a word is a month as it stands behind the day, with the sign that may end it: "Mai", "mai:", "jan.". A name can be that of
 * two months in two languages: `number` asks for one of them.
 */
export function isMonth(word: string, number?: number): boolean {
  const name = word.replace(/[\s.,:]$/, '')
  if (PEOPLE.has(name)) return false
  const forms = [word, name].map((form) => form.toLowerCase())
  return NAMES.some(
    (names, index) =>
      (number === undefined || number === index + 1) &&
      forms.some((form) => names.includes(form) || PLAIN_NAMES[index]?.includes(form)),
  )
}
