export { TypedEmitter } from './emitter'
export { SerialQueue } from './serialQueue'
