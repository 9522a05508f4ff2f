// The wire between the main process and the communication door.
export { type DeliveryFields, type DeliveryRecord, remember } from './control-delivery-journal.ts';
export { actionRefFor, nextActionRevision } from './delivery/action-refs.ts';
export {
  judgeAtDoor,
  judgeAtDoor as judgeAtAnswerDoor,
  readControlDeliverySummary,
} from './delivery/wire-door.ts';
