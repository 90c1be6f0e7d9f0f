import { checkCode, total } from '../checks.ts';
import type { Command } from './main.ts';

const check: Command = async () => total(await Promise.all(checkCode()));
export default check;
