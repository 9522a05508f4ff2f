// The wire between the main process and the communication door.
export { type DeliveryFields, type DeliveryRecord, remember } from './control-delivery-journal.ts';
export { actionRefFor, nextActionRevision } from './delivery/action-refs.ts';
export { configureAnswerWire, type EngineAnswer } from './delivery/answer-neighbours.ts';
export { deliverApplicationStatus, deliverFeatureUnavailable } from './delivery/own-status.ts';
export { deliverProviderFinal, type ProviderFinal } from './delivery/provider-final.ts';
export {
  judgeAtDoor,
  judgeAtDoor as judgeAtAnswerDoor,
  readControlDeliverySummary,
} from './delivery/wire-door.ts';
