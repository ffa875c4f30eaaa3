import { scriptTexts } from '../scripts/scriptTexts.js'

/** For the playground; the application and the tests have configurations of their own. */
export default { plugins: [scriptTexts()] }
