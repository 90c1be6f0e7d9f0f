import { answerRequest } from '../_shared/answer.ts';
import { handler } from './handler.ts';

Deno.serve((request) => answerRequest(handler, request, (name) => Deno.env.get(name)));
