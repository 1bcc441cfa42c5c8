import { QuestionStage } from '@/audience/questions/stage/QuestionStage'
import { studioPart } from '../../state/studioPart'

/** This host's preview of a question, and its way to everybody's stage. */
export const questionStageOf = studioPart(({ room, entry }) => new QuestionStage(room, entry.get().room.key))
