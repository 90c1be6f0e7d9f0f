import { stateContractRule } from './stateRules.ts';
import type { ContractParty } from './terms.ts';
import { contactLine, tidy, wordsIn } from './text.ts';

/** What the client agrees to by typing their name. The law prescribes the sentence in capitals (16 CFR 429.1). */
export function acceptance(
  language: string | null | undefined,
  business: Partial<ContractParty> | null | undefined,
  isUpload: boolean,
  state: string | null | undefined,
): string {
  const say = wordsIn(language);
  const seller = tidy(business?.name);
  const contacts = contactLine(business?.email, business?.phone, business?.address);
  const reach = contacts && `: ${contacts}`;
  const hasFiveDays = stateContractRule(state).coolingDays === 5;
  return [
    isUpload
      ? say(
          `By typing your name and tapping Accept, you agree to the attached agreement from ${seller}.`,
          `Al escribir su nombre y tocar Aceptar, usted acepta el contrato adjunto de ${seller}.`,
        )
      : say(
          'By typing your name and tapping Accept, you agree to this agreement.',
          'Al escribir su nombre y tocar Aceptar, usted acepta este contrato.',
        ),
    say(
      `YOU, THE BUYER, MAY CANCEL THIS TRANSACTION AT ANY TIME PRIOR TO MIDNIGHT OF THE ${hasFiveDays ? 'FIFTH' : 'THIRD'} BUSINESS DAY AFTER THE DATE OF THIS TRANSACTION. SEE THE ATTACHED NOTICE OF CANCELLATION FORM FOR AN EXPLANATION OF THIS RIGHT.`,
      `USTED, EL COMPRADOR, PUEDE CANCELAR ESTA TRANSACCIÓN EN CUALQUIER MOMENTO ANTES DE LA MEDIANOCHE DEL ${hasFiveDays ? 'QUINTO' : 'TERCER'} DÍA HÁBIL DESPUÉS DE LA FECHA DE ESTA TRANSACCIÓN. VEA EL FORMULARIO ADJUNTO DE AVISO DE CANCELACIÓN, QUE EXPLICA ESTE DERECHO.`,
    ),
    say(
      'Your typed name is your electronic signature. Paper copies are available at no charge. With your consent, we give you this agreement and related notices electronically. For this you need internet access, a browser, access to your email when we deliver by email, and the ability to open and save or print PDF files.',
      'Su nombre escrito es su firma electrónica. Puede pedir copias en papel sin costo. Con su consentimiento, le entregamos este contrato y los avisos relacionados de forma electrónica. Para ello necesita acceso a internet, un navegador, acceso a su correo electrónico cuando la entrega sea por ese medio, y poder abrir y guardar o imprimir archivos PDF.',
    ),
    say(
      `To ask for paper copies, update your contact details or withdraw your consent, without a fee and without ending the service, contact us${reach}.`,
      `Para pedir copias en papel, actualizar sus datos de contacto o retirar su consentimiento, sin cargo y sin terminar el servicio, comuníquese con nosotros${reach}.`,
    ),
    say(
      'Please confirm that you can open and save or print this document before you consent to electronic delivery.',
      'Antes de dar su consentimiento para la entrega electrónica, confirme que puede abrir y guardar o imprimir este documento.',
    ),
  ].join(' ');
}
