import { attackRoutes } from './attackRoutes'

attackRoutes('POST')
