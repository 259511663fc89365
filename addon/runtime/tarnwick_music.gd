extends RefCounted
## The game's one music track, under the root, so that a change of scene leaves it alone.

const Buses := preload("tarnwick_buses.gd")
const NAME := "TarnwickMusic"
const TRACK := &"track"
const RISING := &"_tarnwick_music_rising"
const SILENT := -60.0

static var _player: AudioStreamPlayer
static var _paused := false
static var _muted := false
static var _pitch := 1.0


static func play(tree: SceneTree, music: AudioStream, volume_db: float, fade: float, bus: StringName, loop: bool,
		from_the_top: bool) -> void:
	if _has_track() and _player.get_meta(TRACK)[0] == music and not from_the_top:
		pause(tree, false)
		return
	stop(tree, fade)
	_paused = false
	_player = AudioStreamPlayer.new()
	_player.set_meta(TRACK, [music, volume_db, fade, bus, loop])
	_player.name = NAME
	_player.process_mode = Node.PROCESS_MODE_ALWAYS
	_player.stream = _own(music, loop)
	_player.bus = bus if Buses.index_of(bus) >= 0 else &"Master"
	_player.pitch_scale = _pitch
	_player.volume_db = SILENT if fade > 0 else volume_db
	# Its name is free for the next track at once.
	_player.finished.connect(_player.set_name.bind("TarnwickMusicLeaving"))
	_player.finished.connect(_player.queue_free)
	_player.ready.connect(_start.bind(_player, volume_db, fade))
	if tree.root.is_node_ready():
		tree.root.add_child(_player)
	else:
		tree.root.add_child.call_deferred(_player)


static func stop(_tree: SceneTree, fade: float) -> void:
	if not _has_track():
		return
	var leaving := _player
	_player = null
	leaving.name = "TarnwickMusicLeaving"
	if fade <= 0 or not leaving.playing:
		leaving.stop()
		leaving.queue_free()
		return
	if leaving.has_meta(RISING):
		leaving.get_meta(RISING).kill()
	var fall := leaving.create_tween().set_ignore_time_scale()
	fall.tween_property(leaving, "volume_db", SILENT, fade)
	fall.tween_callback(leaving.queue_free)


## What plays, as it was asked for, but as loud as it is by now.
static func track() -> Array:
	var what: Array = _player.get_meta(TRACK).duplicate() if _has_track() else []
	if what and not _player.has_meta(RISING):
		what[1] = _player.volume_db
	return what


static func go_on_with(tree: SceneTree, what: Array) -> void:
	if what and what[0]:
		play.callv([tree] + what + [false])
	else:
		stop(tree, 0)


static func is_playing(_tree: SceneTree) -> bool:
	return _has_track()


static func is_paused(_tree: SceneTree) -> bool:
	return _has_track() and _paused


static func pause(_tree: SceneTree, paused: bool) -> void:
	_paused = paused and _has_track()
	_hold()


static func is_muted(_tree: SceneTree) -> bool:
	return _muted


static func set_muted(_tree: SceneTree, muted: bool) -> void:
	_muted = muted
	_hold()


static func set_pitch(_tree: SceneTree, pitch_scale: float) -> void:
	_pitch = pitch_scale
	if _has_track():
		_player.pitch_scale = pitch_scale


static func _has_track() -> bool:
	return is_instance_valid(_player) and not _player.is_queued_for_deletion()


## Muted music is held, as a muted player is.
static func _hold() -> void:
	if _has_track():
		_player.stream_paused = _paused or _muted


static func _start(player: AudioStreamPlayer, volume_db: float, fade: float) -> void:
	player.play()
	if player == _player:
		_hold()
	if fade > 0:
		var rise := player.create_tween().set_ignore_time_scale()
		rise.tween_property(player, "volume_db", volume_db, fade)
		player.set_meta(RISING, rise)


## The sound file belongs to all who play it, so the music has a copy to loop.
static func _own(music: AudioStream, loop: bool) -> AudioStream:
	var own: AudioStream = music.duplicate()
	if &"loop" in own:
		own.loop = loop
	elif &"loop_mode" in own:
		own.loop_mode = AudioStreamWAV.LOOP_FORWARD if loop else AudioStreamWAV.LOOP_DISABLED
		if loop and own.loop_end <= 0:
			own.loop_end = roundi(own.mix_rate * own.get_length())
	return own
