-- An import of clients, from reading the list to undoing it. Only the server reaches this table: the edge
-- function `import-clients` checks the caller.
create table import_sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  member_id uuid not null,
  revision text not null,
  status text not null default 'open' check (status in ('open', 'confirmed', 'undone')),
  groups json not null default '[]',
  decisions json,
  -- While the session is open: how duplicates were found, by "rules" or by the "model". Later: what
  -- `confirm_import` returned.
  answer json,
  undo_state json,
  created_at timestamptz not null default now()
);
create index on import_sessions (user_id, created_at);

select private.protect('import_sessions');

/** The last 9 digits, without any country code. `phoneKey` in the edge function is the same rule. */
create function private.phone_key(phone text) returns text
  language sql immutable
  return right(regexp_replace(phone, '\D', '', 'g'), 9);

/**
 * Adds those of `numbers` that the client doesn't have yet. The present entries of `phones` aren't changed.
 * In older rows, some are plain strings instead of objects.
 */
create function private.with_phones(client clients, numbers jsonb) returns clients
  language plpgsql immutable set search_path = '' as $$
declare
  entries jsonb := case when json_typeof(client.phones) = 'array' then client.phones::jsonb else '[]' end;
  number text;
begin
  if entries = '[]' and trim(client.phone) <> '' then
    entries := jsonb_build_array(jsonb_build_object(
      'label', 'Personal', 'phone', client.phone, 'is_default', true, 'use_whatsapp', client.use_whatsapp));
  end if;
  for number in select jsonb_array_elements_text(numbers) loop
    continue when private.phone_key(number) = private.phone_key(client.phone) or exists (
      select from jsonb_array_elements(entries) entry
      where private.phone_key(coalesce(entry ->> 'phone', entry #>> '{}')) = private.phone_key(number));
    if entries = '[]' then
      client.phone := number;
    end if;
    entries := entries || jsonb_build_object(
      'label', case when entries = '[]' then 'Personal' else 'Other' end,
      'phone', number, 'is_default', entries = '[]', 'use_whatsapp', false);
    client.phones := entries::json;
  end loop;
  return client;
end $$;

/** The client with the values that an import adds. Nothing is overwritten. */
create function private.with_additions(client clients, adds jsonb) returns clients
  language plpgsql immutable set search_path = '' as $$
begin
  client := private.with_phones(client, adds -> 'phones');
  if coalesce(trim(client.email), '') = '' then
    client.email := coalesce(adds ->> 'email', client.email);
  end if;
  if coalesce(trim(client.address_text), '') = '' and adds ->> 'address_text' is not null then
    client.address_text := adds ->> 'address_text';
    if client.lat is null and client.lng is null then
      client.lat := adds ->> 'lat';
      client.lng := adds ->> 'lng';
    end if;
  end if;
  if strpos(coalesce(client.notes, ''), adds ->> 'note') = 0 then
    -- If the notes were too long, the whole import would fail.
    client.notes := left(concat_ws(E'\n', nullif(client.notes, ''), adds ->> 'note'), 20000);
  end if;
  client.preferred_day_of_week := coalesce(client.preferred_day_of_week, (adds ->> 'weekday')::integer);
  client.service_frequency_days := coalesce(client.service_frequency_days, (adds ->> 'frequency_days')::integer);
  return client;
end $$;

/** What an import may write, in groups that are undone together, such as an address with its position. */
create function private.import_fields(client clients) returns jsonb
  -- Not `language sql`: an import can change thousands of clients, and each call would be planned anew.
  language plpgsql stable set search_path = '' as $$
begin
  return jsonb_build_object(
    'phone', jsonb_build_object('phone', client.phone, 'phones', client.phones),
    'email', jsonb_build_object('email', client.email),
    'address', jsonb_build_object('address_text', client.address_text, 'lat', client.lat, 'lng', client.lng),
    'notes', jsonb_build_object('notes', client.notes),
    'day', jsonb_build_object('preferred_day_of_week', client.preferred_day_of_week),
    'frequency', jsonb_build_object('service_frequency_days', client.service_frequency_days));
end $$;

create function private.save_import_fields(client clients) returns void
  language plpgsql set search_path = '' as $$
begin
  update public.clients set
    phone = client.phone, phones = client.phones, email = client.email, notes = client.notes,
    address_text = client.address_text, lat = client.lat, lng = client.lng,
    preferred_day_of_week = client.preferred_day_of_week, service_frequency_days = client.service_frequency_days
  where id = client.id;
end $$;

/** Returns each changed field, before and after. */
create function private.add_to_client(adds jsonb) returns jsonb
  language plpgsql set search_path = '' as $$
declare
  client public.clients;
  filled public.clients;
begin
  select * into client from public.clients where id = (adds ->> 'client_id')::uuid;
  filled := private.with_additions(client, adds);
  perform private.save_import_fields(filled);
  return (
    select coalesce(jsonb_agg(
      jsonb_build_object('client_id', client.id, 'field', key, 'before', was.value, 'after', now.value)), '[]')
    from jsonb_each(private.import_fields(client)) was
    join jsonb_each(private.import_fields(filled)) now using (key)
    where was.value <> now.value);
end $$;

/**
 * Writes an import, all or nothing. Returns the counts, or a `code` that says why nothing was written.
 * `p_plan` is what the member's decisions lead to: `{added, updated, skipped}`, with ids for the new clients.
 * `p_checked` has the ids of the clients that were added since the import began. The caller has compared the
 * import with them, so that none is added twice.
 */
create function confirm_import(p_session uuid, p_revision text, p_decisions jsonb, p_plan jsonb, p_checked uuid[])
  returns json
  language plpgsql set search_path = '' as $$
declare
  session public.import_sessions;
  targets uuid[] := array(select (value ->> 'client_id')::uuid from jsonb_array_elements(p_plan -> 'updated'));
  gone uuid;
  adds jsonb;
  change jsonb;
  changes jsonb[] := '{}';
  unchanged integer := 0;
  added uuid[];
  properties uuid[];
begin
  select * into strict session from public.import_sessions where id = p_session for update;
  if session.status = 'confirmed' and session.decisions::jsonb = p_decisions then
    return session.answer;
  elsif session.status <> 'open' then
    return json_build_object('code', 'import_confirmed_different_selection');
  elsif session.revision <> p_revision then
    return json_build_object('code', 'import_groups_changed');
  end if;

  -- Run one import of a business at a time, so that each sees the clients that the others added.
  perform pg_advisory_xact_lock(hashtextextended('imports of ' || session.user_id, 0));
  if exists (select from public.clients
      where user_id = session.user_id and not archived and created_at >= session.created_at
        and id <> all (p_checked)) then
    return json_build_object('code', 'import_unchecked_clients');
  end if;

  with locked as (
    select id from public.clients
    where id = any (targets) and user_id = session.user_id and not archived
    order by id for no key update)
  select target into gone from unnest(targets) target where target not in (select id from locked) limit 1;
  if found then
    return json_build_object('code', 'import_update_target_gone', 'client_id', gone);
  end if;

  for adds in select jsonb_array_elements(p_plan -> 'updated') loop
    change := private.add_to_client(adds);
    changes := array_append(changes, change);
    -- The business may already have had all these details.
    if change = '[]' and adds -> 'properties' = '[]' then
      unchanged := unchanged + 1;
    end if;
  end loop;

  with inserted as (
    -- Copy the business's `default_pass_fees`, as the app does for a client who is added by hand.
    insert into public.clients (id, user_id, name, phone, phones, email, address_text, lat, lng, notes,
      preferred_day_of_week, service_frequency_days, pass_fees)
    select (entry ->> 'client_id')::uuid, session.user_id, left(entry ->> 'name', 500), c.phone, c.phones, c.email, c.address_text, c.lat, c.lng, c.notes,
      c.preferred_day_of_week, c.service_frequency_days,
      (select default_pass_fees from public.profiles where id = session.user_id)
    from jsonb_array_elements(p_plan -> 'added') entry, private.with_additions(null::public.clients, entry) c
    returning id)
  select coalesce(array_agg(id), '{}') into added from inserted;

  with inserted as (
    insert into public.client_properties (user_id, client_id, address_text, lat, lng)
    select session.user_id, (entry ->> 'client_id')::uuid, place.address_text, place.lat, place.lng
    from jsonb_array_elements((p_plan -> 'added') || (p_plan -> 'updated')) entry,
      jsonb_to_recordset(entry -> 'properties')
        place (address_text text, lat double precision, lng double precision)
    returning id)
  select coalesce(array_agg(id), '{}') into properties from inserted;

  update public.import_sessions set
    status = 'confirmed',
    decisions = p_decisions::json,
    answer = json_build_object(
      'imported', cardinality(added),
      'updated', cardinality(targets) - unchanged,
      'skipped', (p_plan ->> 'skipped')::integer + unchanged),
    undo_state = json_build_object(
      'added', added, 'properties', properties, 'changes', jsonb_path_query_array(to_jsonb(changes), '$[*][*]'),
      'reverted', '[]'::json, 'hard_deleted', 0, 'archived', 0)
  where id = p_session
  returning * into session;
  return session.answer;
end $$;

/** Returns those of `ids` to which other rows refer, by the foreign keys of all tables. */
create function private.linked_rows(target_table regclass, ids uuid[]) returns setof uuid
  language plpgsql set search_path = '' as $$
declare
  link record;
begin
  for link in
    select c.conrelid::regclass as source, own.attname as column_name
    from pg_constraint c
    join pg_attribute target on target.attrelid = c.confrelid and target.attname = 'id'
    join pg_attribute own
      on own.attrelid = c.conrelid and own.attnum = c.conkey[array_position(c.confkey, target.attnum)]
    where c.contype = 'f' and c.confrelid = target_table
  loop
    return query execute format('select distinct %1$I from %2$s where %1$I = any ($1)', link.column_name, link.source)
      using ids;
  end loop;
end $$;

/** Restores a field unless it has changed since. Returns "reverted", "kept", or "moot" for nothing to do. */
create function private.undo_import_change(change jsonb) returns text
  language plpgsql set search_path = '' as $$
declare
  client public.clients;
  present jsonb;
begin
  select * into client from public.clients where id = (change ->> 'client_id')::uuid for no key update;
  present := private.import_fields(client) -> (change ->> 'field');
  if not found or present = change -> 'before' then
    return 'moot';
  elsif present <> change -> 'after' then
    return 'kept';
  end if;
  perform private.save_import_fields(jsonb_populate_record(client, change -> 'before'));
  return 'reverted';
end $$;

/**
 * Undoes an import. Returns null if the import wasn't confirmed. Called again, it tries the rest, and returns
 * the counts of all calls together.
 */
create function undo_import(p_session uuid) returns json
  language plpgsql set search_path = '' as $$
declare
  progress jsonb;
  added uuid[];
  properties uuid[];
  linked uuid[];
  reverted uuid[];
  kept jsonb[] := '{}';
  change jsonb;
  outcome text;
begin
  select undo_state::jsonb into strict progress from public.import_sessions where id = p_session for update;
  if progress is null then
    return null;
  end if;

  -- Lock the rows, so that no visit is booked for them before they are deleted.
  added := array(
    select id from public.clients
    where id in (select jsonb_array_elements_text(progress -> 'added')::uuid)
    order by id for update);
  properties := array(
    select id from public.client_properties
    where id in (select jsonb_array_elements_text(progress -> 'properties')::uuid)
    order by id for update);
  linked := array(select distinct private.linked_rows('public.client_properties', properties));
  update public.client_properties set archived = true where id = any (linked);
  with deleted as (
    delete from public.client_properties where id = any (properties) and id <> all (linked) returning client_id)
  select array_agg(client_id) into reverted from deleted where client_id <> all (added);
  reverted := reverted || array(select jsonb_array_elements_text(progress -> 'reverted')::uuid);

  linked := array(select distinct private.linked_rows('public.clients', added));
  update public.clients set archived = true where id = any (linked);
  delete from public.clients where id = any (added) and id <> all (linked);

  -- Begin with the last change, as several may be of the same field.
  for change in
    select value from jsonb_array_elements(progress -> 'changes') with ordinality order by ordinality desc
  loop
    outcome := private.undo_import_change(change);
    if outcome = 'kept' then
      kept := array_prepend(change, kept);
    elsif outcome = 'reverted' then
      reverted := reverted || (change ->> 'client_id')::uuid;
    end if;
  end loop;

  progress := jsonb_build_object(
    'added', '[]'::jsonb,
    'properties', '[]'::jsonb,
    'changes', kept,
    'reverted', array(select distinct unnest(reverted)),
    'hard_deleted', (progress ->> 'hard_deleted')::integer + cardinality(added) - cardinality(linked),
    'archived', (progress ->> 'archived')::integer + cardinality(linked));
  update public.import_sessions set status = 'undone', undo_state = progress::json where id = p_session;
  return json_build_object(
    'reverted', jsonb_array_length(progress -> 'reverted'),
    'hard_deleted', progress -> 'hard_deleted',
    'archived', progress -> 'archived',
    'warnings', array(
      select format('The %s of client %s was changed after the import', entry ->> 'field', entry ->> 'client_id')
      from unnest(kept) entry));
end $$;

revoke execute on function confirm_import, undo_import from public, anon, authenticated;
grant execute on function confirm_import, undo_import to service_role;
