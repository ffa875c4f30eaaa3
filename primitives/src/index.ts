export { countBefore } from './countBefore'
export { TypedEmitter } from './emitter'
export { errorMessage } from './errorMessage'
export { SerialQueue } from './serialQueue'
