import { expect, test } from 'vitest';
import { gardenBackend } from './testTables.ts';

const backend = gardenBackend();

test('what is made while the service runs is found, by all who ask at once', async () => {
  const db = await backend.gardenClient();
  const change = (sql: string) => backend.regions.AU.db.query(sql);
  expect((await db.from('plants').select('id')).data).toHaveLength(4);

  await change('create table trees (id int primary key, plant_id int references plants)');
  const asks = Array.from({ length: 8 }, () => db.from('trees').select('id, plants(id)'));
  for (const { data } of await Promise.all(asks)) expect(data).toEqual([]);

  await change('alter table trees add age int');
  expect(await db.from('trees').insert({ id: 1, age: 300 })).toMatchObject({ status: 201 });

  await change('drop table trees');
  expect(await db.from('trees').select()).toMatchObject({ status: 404 });
});
