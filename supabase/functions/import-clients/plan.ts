import type { ImportDecision } from './wire.ts';
import { Refusal } from '../_shared/answer.ts';
import { additionsOf, bestName, type Additions } from './additions.ts';
import type { Group } from './groups.ts';
import type { ClientRecord } from './records.ts';
import type { Texts } from './texts.ts';

export interface Plan {
  added: (Additions & { client_id: string; name: string })[];
  updated: (Additions & { client_id: string })[];
  skipped: number;
}

/** Turns the decisions into what `confirm_import` writes. Throws unless there is one for each group. */
export function planOf(groups: Group[], decisions: ImportDecision[], texts: Texts): Plan {
  const byGroup = new Map(decisions.map((decision) => [decision.group_id, decision]));
  if (decisions.length !== groups.length) throw new Refusal('invalid_request');

  const plan: Plan = { added: [], updated: [], skipped: 0 };
  for (const { shown, records, update } of groups) {
    const decision = byGroup.get(shown.group_id);
    if (!decision) throw new Refusal('invalid_request');
    const { group_id: _id, action, ...chosen } = decision;
    const add = (ofOne: ClientRecord[]) =>
      plan.added.push({
        client_id: crypto.randomUUID(),
        name: bestName(ofOne),
        ...additionsOf(ofOne, texts),
        ...chosen,
      });

    if (action === 'skip') plan.skipped += 1;
    else if (action === 'add') add(records);
    else if (action === 'split') for (const record of records) add([record]);
    else if (update && shown.existing_client_id)
      plan.updated.push({ client_id: shown.existing_client_id, ...update, ...chosen });
    else throw new Refusal('invalid_request');
  }
  return plan;
}
