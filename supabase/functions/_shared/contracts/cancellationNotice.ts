import { formatContractDate } from './format.ts';
import { stateContractRule } from './stateRules.ts';
import type { ContractParty } from './terms.ts';
import { contactLine, tidy, wordsIn } from './text.ts';

export interface ContractSection {
  heading: string;
  paragraphs: string[];
}

/** Calendar days. An agreement that isn't signed has none yet. */
export interface NoticeDates {
  transactionDate?: string | null;
  deadline?: string | null;
}

/**
 * Returns two copies of the form with which a buyer can cancel: one to keep, and one to send. The law sets most of its
 * wording (16 CFR 429.1), so check there before you change it.
 */
export function renderCancellationNotice(
  language: string | null | undefined,
  business: Partial<ContractParty> | null | undefined,
  dates: NoticeDates,
  state: string | null | undefined,
): ContractSection {
  const say = wordsIn(language);
  const rule = stateContractRule(state);
  const hasFiveDays = rule.coolingDays === 5;
  const contacts = contactLine(business?.address, business?.email, business?.phone);
  const seller = tidy(business?.name) + (contacts && `, ${contacts}`);
  const signed = dates.transactionDate
    ? formatContractDate(dates.transactionDate, language)
    : say('the date you sign', 'la fecha en que usted firma');
  const deadline = dates.deadline
    ? formatContractDate(dates.deadline, language)
    : say(
        `the ${hasFiveDays ? 'fifth' : 'third'} business day after that date`,
        `${hasFiveDays ? 'quinto' : 'tercer'} día hábil después de esa fecha`,
      );
  const refundTime = rule.refundCalendarDays
    ? say('TEN CALENDAR DAYS', 'DIEZ DÍAS NATURALES')
    : say('TEN BUSINESS DAYS', 'DIEZ DÍAS HÁBILES');

  const form = [
    say(`Date of transaction: ${signed}.`, `Fecha de la transacción: ${signed}.`),
    say(rule.noteEn, rule.noteEs),
    say(
      `You may CANCEL this transaction, without any Penalty or Obligation, within ${hasFiveDays ? 'FIVE' : 'THREE'} BUSINESS DAYS from the above date.`,
      `Usted puede CANCELAR esta transacción, sin penalidad ni obligación alguna, dentro de los ${hasFiveDays ? 'CINCO' : 'TRES'} DÍAS HÁBILES siguientes a la fecha indicada arriba.`,
    ),
    say(
      `If you cancel, any property traded in, any payments made by you under the contract or sale, and any negotiable instrument executed by you will be returned within ${refundTime} following receipt by the seller of your cancellation notice, and any security interest arising out of the transaction will be cancelled.`,
      `Si usted cancela, todo bien que haya entregado como parte de pago, todo pago que haya hecho conforme al contrato o la venta y todo título negociable que haya firmado le serán devueltos dentro de los ${refundTime} siguientes a la fecha en que el vendedor reciba su aviso de cancelación, y quedará cancelada toda garantía real que resulte de la transacción.`,
    ),
    say(
      "If you cancel, you must make available to the seller at your residence, in substantially as good condition as when received, any goods delivered to you under this contract or sale, or you may, if you wish, comply with the instructions of the seller regarding the return shipment of the goods at the seller's expense and risk.",
      'Si usted cancela, debe poner a disposición del vendedor en su residencia, sustancialmente en tan buen estado como cuando los recibió, los bienes que se le hayan entregado conforme a este contrato o venta; o puede, si lo desea, seguir las instrucciones del vendedor para devolver los bienes por cuenta y riesgo del vendedor.',
    ),
    say(
      'If you do make the goods available to the seller and the seller does not pick them up within 20 days of the date of your Notice of Cancellation, you may retain or dispose of the goods without any further obligation. If you fail to make the goods available to the seller, or if you agree to return the goods to the seller and fail to do so, then you remain liable for performance of all obligations under the contract.',
      'Si usted pone los bienes a disposición del vendedor y este no los recoge dentro de los 20 días siguientes a la fecha de su aviso de cancelación, usted puede quedarse con los bienes o deshacerse de ellos sin ninguna otra obligación. Si usted no pone los bienes a disposición del vendedor, o si acepta devolverlos y no lo hace, seguirá siendo responsable de cumplir todas las obligaciones del contrato.',
    ),
    say(
      `To cancel this transaction, mail or deliver a signed and dated copy of this cancellation notice, or any other written notice, or send a telegram, to ${seller}, NOT LATER THAN MIDNIGHT OF ${deadline}.`,
      `Para cancelar esta transacción, envíe por correo o entregue una copia firmada y fechada de este aviso de cancelación o cualquier otro aviso por escrito, o envíe un telegrama, a ${seller}, A MÁS TARDAR A LA MEDIANOCHE DEL ${deadline}.`,
    ),
    say(
      "You can also cancel by emailing or texting us, or with the Cancel button on this agreement's page.",
      'También puede cancelar con un correo electrónico o un mensaje de texto a nosotros, o con el botón Cancelar en la página de este contrato.',
    ),
    say(
      "I HEREBY CANCEL THIS TRANSACTION. (Date) ______ (Buyer's signature) ______",
      'CANCELO ESTA TRANSACCIÓN. (Fecha) ______ (Firma del comprador) ______',
    ),
  ].filter(Boolean);

  return {
    heading: say('NOTICE OF CANCELLATION', 'AVISO DE CANCELACIÓN'),
    paragraphs: [
      say(
        'NOTICE OF CANCELLATION — COPY 1 OF 2 (KEEP THIS COPY)',
        'AVISO DE CANCELACIÓN — COPIA 1 DE 2 (GUARDE ESTA COPIA)',
      ),
      ...form,
      say(
        'NOTICE OF CANCELLATION — COPY 2 OF 2 (SEND THIS COPY IF YOU CANCEL)',
        'AVISO DE CANCELACIÓN — COPIA 2 DE 2 (ENVÍE ESTA COPIA SI CANCELA)',
      ),
      ...form,
    ],
  };
}
