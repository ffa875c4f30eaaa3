/*
 * Runs a job's texts through a plain `SearchQuery` in turn and replies in batches, whose order
 * alone ties matches to their texts.
 */
import { servePage } from '../utils/sandbox/servePage'
import type { ExpressionJob, ExpressionReply } from './expressionQuery'
import { SearchQuery, type TextMatch } from './searchQuery'

/** In milliseconds. What was found until then is not lost when this worker is ended. */
const REPORT_INTERVAL = 50

servePage<ExpressionJob, ExpressionReply>(({ value, options, texts }, reply) => {
  const query = new SearchQuery(value, options)
  // The receiver starts its time limit at the first reply, so this precedes any text that might
  // never finish.
  reply({ found: [], isLast: false })
  let found: (readonly TextMatch[])[] = []
  let reportedAt = performance.now()
  for (const { text, ...edges } of texts) {
    found.push(query.matchString(text, edges))
    if (performance.now() - reportedAt < REPORT_INTERVAL) continue
    reply({ found, isLast: false })
    found = []
    reportedAt = performance.now()
  }
  reply({ found, isLast: true })
})
