import { addPromiseFinally, addPromiseWithResolvers } from '../guards/promiseMethods'

// Must run before the engine's worker code, which uses both from its first line on.
addPromiseWithResolvers()
addPromiseFinally()
