import { dirname, join, relative } from 'node:path';
import type { RuleTester } from 'oxlint/plugins-dev';

const SRC = join(import.meta.dirname, '../src');
const HELP = 'See FLOORS in oxlint.config.ts.';

interface Import {
  type: string;
  importKind?: string;
  exportKind?: string;
  specifiers?: Import[];
}

const isType = ({ importKind, exportKind, specifiers }: Import): boolean =>
  importKind === 'type' || exportKind === 'type' || (!!specifiers?.length && specifiers.every(isType));

/** Allows imports only from the file's own folder and from lower floors. Types may come from anywhere. */
export const below: Parameters<RuleTester['run']>[1] = {
  meta: { schema: false },
  create({ filename, options, report }) {
    const [floors, exceptions] = options as [string[], [from: string, to: string][]];
    const depths = new Map(
      floors.flatMap((floor, depth) => floor.split(' ').map((folder) => [folder, depth])),
    );
    // The longest name first, as `run/cards` has another floor than `run`.
    const innermostFirst = [...depths.keys()].sort((a, b) => b.length - a.length);
    const folderOf = (path: string) => innermostFirst.find((folder) => path.startsWith(`${folder}/`));

    const file = relative(SRC, filename);
    const own = folderOf(file);
    if (!own) {
      const message = `Give src/${dirname(file)}/ a floor. ${HELP}`;
      return { Program: (node) => report({ node, message }) };
    }
    const isOpen = (folder: string) =>
      folder === own ||
      depths.get(folder)! > depths.get(own)! ||
      exceptions.some(([from, to]) => file.startsWith(`${from}/`) && folder === to);

    return {
      Program({ body }) {
        for (const node of body) {
          if (!('source' in node) || !node.source || isType(node)) continue;
          const path = node.source.value;
          const folder = folderOf(path.startsWith('@/') ? path.slice(2) : join(dirname(file), path));
          if (!folder || isOpen(folder)) continue;
          const message = `src/${folder}/ is not below src/${own}/. Move what you need to a folder that is. ${HELP}`;
          report({ node, message });
        }
      },
    };
  },
};

export default { meta: { name: 'floors' }, rules: { below } };
