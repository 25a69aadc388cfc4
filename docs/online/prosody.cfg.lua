-- Signs pilots in, lists their rooms, and hands out keys for the relay. NAME and SECRET are yours to fill in.
data_path = "/var/lib/prosody"
pidfile = "/run/prosody/prosody.pid"
log = { { levels = { min = "info" }, to = "console" } }
storage = "memory" -- no room outlives its pilots

modules_enabled = { "disco", "saslauth", "tls", "ping", "turn_external", "limits" }
modules_disabled = { "s2s", "s2s_auth_certs" } -- it talks to no other server
s2s_ports = {}
c2s_require_encryption = true
limits = { c2s = { rate = "10kb/s" } }
network_settings = { read_timeout = 60 } -- the game says something every 15 seconds

turn_external_host = "NAME"
turn_external_port = 3478
turn_external_secret = "SECRET"
turn_external_ttl = 3600

VirtualHost "NAME"
    authentication = "anonymous"
    ssl = { certificate = "/etc/korvane/cert.pem", key = "/etc/korvane/key.pem" }

Component "rooms.NAME" "muc"
    restrict_room_creation = false
    muc_room_default_persistent = false
    muc_room_default_history_length = 0
