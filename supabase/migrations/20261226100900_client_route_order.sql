-- Where a client stands in a run is no change of the client that an edit made offline could clash with.
drop trigger clients_version on clients;
create trigger clients_version before update on clients
  for each row execute function private.set_version('route_order');
