#pragma once

// Bullet stays inside the physics room: no header outside this folder includes it.
#include <btBulletDynamicsCommon.h>

#include <BulletCollision/BroadphaseCollision/btDbvt.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkEpa2.h>
