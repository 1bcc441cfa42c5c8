import { attackRoutes } from './attackRoutes'

attackRoutes('GET')
