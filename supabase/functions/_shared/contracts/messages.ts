import { firstNameOf } from '../names.ts';
import { formatContractDate } from './format.ts';
import { tidy, wordsIn } from './text.ts';

// What the business writes to its client about a contract.

type Text = string | null | undefined;

function greeting(language: Text, clientName: Text): string {
  const firstName = firstNameOf(clientName);
  return wordsIn(language)('Hi', 'Hola') + (firstName && ` ${firstName}`) + ', ';
}

export function contractInviteText(
  language: Text,
  clientName: Text,
  businessName: Text,
  url: string,
): string {
  const business = tidy(businessName);
  const message = wordsIn(language)(
    `${business || 'we'} sent you a service agreement to review and accept: ${url}`,
    `${business ? `${business} le envió` : 'le enviamos'} un contrato de servicio para revisar y aceptar: ${url}`,
  );
  return greeting(language, clientName) + message;
}

/** `deadline` is the last day on which the client can cancel. */
export function contractCopyText(
  language: Text,
  clientName: Text,
  businessName: Text,
  url: string,
  deadline?: string | null,
): string {
  const say = wordsIn(language);
  const business = tidy(businessName) || say('us', 'nosotros');
  const day = deadline && formatContractDate(deadline, language);
  const thanks = say(
    `thanks for accepting the agreement with ${business}. Your copy: ${url}`,
    `gracias por aceptar el contrato con ${business}. Su copia: ${url}`,
  );
  const canCancel = say(
    ` You can cancel without penalty until midnight on ${day}: reply to this message or use the Cancel button on that page.`,
    ` Puede cancelar sin penalidad hasta la medianoche del ${day}: responda a este mensaje o use el botón Cancelar en esa página.`,
  );
  return greeting(language, clientName) + thanks + (day ? canCancel : '');
}

/** `ended`: a signed contract ends. If false, an unsigned one is withdrawn. `canReply`: replies reach the business. */
export function contractClosedText(
  language: Text,
  clientName: Text,
  businessName: Text,
  ended: boolean,
  endDate?: string | null,
  canReply = true,
): string {
  const say = wordsIn(language);
  const business = tidy(businessName);
  const end = endDate
    ? formatContractDate(endDate, language)
    : say('the date in your written notice', 'día indicado en su aviso escrito');
  const invitation = canReply
    ? say(' Reply here with any questions.', ' Responda a este mensaje si tiene preguntas.')
    : '';
  const message = ended
    ? say(
        `just letting you know service from ${business || 'us'} will end on ${end}.${invitation}`,
        `le avisamos que el servicio de ${business || 'nosotros'} terminará el ${end}.${invitation}`,
      )
    : say(
        `just letting you know ${business || 'we'} withdrew the service agreement we sent. It can no longer be accepted; you don't need to do anything.`,
        `le avisamos que ${business ? `${business} retiró` : 'retiramos'} el contrato de servicio que le enviamos. Ya no se puede aceptar; no tiene que hacer nada.`,
      );
  return greeting(language, clientName) + message;
}
