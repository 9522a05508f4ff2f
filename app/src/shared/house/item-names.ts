import { t } from '../t.ts';
import type { HouseModel } from './model.ts';
import { archFieldOfItem, archKnownChoices } from './variants.ts';

export const archChoiceLabel = (path: string, value: string): string =>
  archKnownChoices(path).includes(value) ? t(`arch.o.${path}.${value}`) : value;

/** These are bought as what was chosen: a heat pump is no electric boiler. Others are a part of it, as the concrete of a slab. */
const IS_THE_CHOICE =
  /^(?:block|ceramic|brick|timber|cover_.*|facadePlaster|facingBrick|siding|boiler_(?:electric|solid)|well|septic)$/;

/** An item of the estimate, by what was chosen for this house. */
export function archItemName(house: HouseModel, code: string): string {
  const path = archFieldOfItem(code) ?? '';
  const variant = house.variants[path];
  const name = t(`arch.item.${code}`);
  if (!variant) return name;
  const label = archChoiceLabel(path, variant);
  return IS_THE_CHOICE.test(code) ? label : `${name} — ${label}`;
}
