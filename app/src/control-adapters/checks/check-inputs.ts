import { refuseAdmission } from '../../control-core/records/control-core-error.ts';
import { exactOwnKeys, isRecord, readOwnDataField } from '../../control-core/records/inert-record.ts';

export type CheckInputs = Readonly<Record<string, unknown>>;

/** A copy of a check's input, which must hold exactly these keys as stored values: no getter of it ever runs. */
export function readExactInputs(inputs: unknown, keys: readonly string[], errorCode: string): CheckInputs {
  const message = 'A check takes one plain record of exactly its inputs.';
  if (!isRecord(inputs) || !exactOwnKeys(inputs, keys)) refuseAdmission(errorCode, message);
  return Object.fromEntries(keys.map((key) => [key, readOwnDataField(inputs, key, errorCode, message)]));
}

/** Hands out what was admitted under a receipt, once. A record with equal fields is not the receipt. */
export function spendReceipt<State>(
  admitted: WeakMap<object, State>,
  receipt: object,
  errorCode: string,
): State {
  const state = admitted.get(receipt);
  admitted.delete(receipt);
  return state ?? refuseAdmission(errorCode, 'The input receipt is unknown or already spent.');
}
