-- A row stays with its business. Else somebody in the office could found one of their own, move a sent invoice there, and
-- be paid by the client who follows the owner's link. It also keeps its id, by which phones and traces know it.

create function private.refuse_move() returns trigger
  language plpgsql set search_path = '' as $$
begin
  perform private.require(false);
end $$;

-- Wherever a policy lets members change rows, and once the table's own triggers had their say
do $$
declare
  owned record;
begin
  for owned in
    select relname, string_agg(distinct format('new.%1$I is distinct from old.%1$I', attname), ' or ') as is_moved
    from pg_policy join pg_class on pg_class.oid = polrelid join pg_attribute on attrelid = polrelid
    where polcmd in ('w', '*') and relnamespace = 'public'::regnamespace
      and attname in ('id', 'user_id', 'business_id', 'merchant_id')
    group by relname
  loop
    execute format('create trigger %I after update on %I for each row
      when (current_user = ''authenticated'' and (%s)) execute function private.refuse_move()',
      owned.relname || '_business', owned.relname, owned.is_moved);
  end loop;
end $$;

-- The client has the link that it makes.
create trigger invoices_share_token before update on invoices
  for each row when (old.share_token is not null and new.share_token is distinct from old.share_token)
  execute function private.keep_server_columns('share_token');
